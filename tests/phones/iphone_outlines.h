// Outlines of the system's classes, as far as the .mm files use them: names and types, nothing that
// works. iphone_half_reads.sh puts them where the sources look for each kit.
#pragma once

#include <objc/objc.h>

// Gives a compiler enough of Foundation, UIKit, Photos and the notifications to check
// Objective-C++ sources without Apple's kits. Plain numbers and rectangles come first, then the
// classes, each after the parents it derives from, with names announced ahead where two refer to
// each other. Apart from one small operator there are no bodies, so a source can be checked
// against it but not linked with it. A method or property that a source begins to use has to be
// added here with the system's own types, or the check no longer fits the real build.
typedef double CGFloat;
typedef long NSInteger;
// On 64-bit iPhones these are long and unsigned long too, so overloads and narrowing in braces are
// judged as in the real build.
typedef unsigned long NSUInteger;
typedef double NSTimeInterval;
struct CGPoint {
    CGFloat x, y;
};
struct CGSize {
    CGFloat width, height;
};
struct CGRect {
    CGPoint origin;
    CGSize size;
};
// The order is top, left, bottom, right, unlike a rectangle's x, y, width, height. All are the
// same type, so the compiler does not notice values in the wrong order.
struct UIEdgeInsets {
    CGFloat top, left, bottom, right;
};
extern const CGRect CGRectZero;
CGRect CGRectMake(CGFloat, CGFloat, CGFloat, CGFloat);
CGSize CGSizeMake(CGFloat, CGFloat);
CGRect CGRectIntersection(CGRect, CGRect);
CGFloat CGRectGetMidX(CGRect);
CGFloat CGRectGetMidY(CGRect);
// Opens a class but does not close it: NS_OUTLINE(NSDate) becomes @interface NSDate : NSObject,
// and an @end must follow. Classes with another parent or with type names in brackets are written
// out instead.
#define NS_OUTLINE(name) @interface name : NSObject

// Names used before their class is declared: UIView has a method that takes a UIWindow, which
// itself derives from UIView.
@class NSString, NSArray, NSDictionary, NSData, NSError, NSURL, NSNotification, UIView, UIWindow,
    UIImage;
// A protocol and a class may share a name. Protocols that build on this one let isEqual: be sent
// to an id that is known only by its protocol. The class below is marked as a root, since clang
// otherwise warns that it has no parent.
@protocol NSObject
- (BOOL)isEqual:(id)other;
- (BOOL)isKindOfClass:(Class)kind;
@end
__attribute__((objc_root_class))
@interface NSObject<NSObject>
+ (instancetype)alloc;
+ (instancetype)new;
+ (Class)class;
+ (void)load;
- (instancetype)init;
- (BOOL)isEqual:(id)other;
- (BOOL)isKindOfClass:(Class)kind;
@end
@protocol NSCopying
@end

NS_OUTLINE(NSNumber)
+ (NSNumber*)numberWithInt:(int)value;
+ (NSNumber*)numberWithLongLong:(long long)value;
+ (NSNumber*)numberWithBool:(BOOL)value;
// The compiler turns literals into calls of the makers above: @5 needs numberWithInt: and @YES
// needs numberWithBool:. A literal like @1.5 would need numberWithDouble: to be added first.
@property(readonly) double doubleValue;
@end NS_OUTLINE(NSString) + (instancetype)stringWithUTF8String : (const char*)text;
- (NSString*)stringByAppendingString:(NSString*)more;
- (NSString*)stringByAppendingPathComponent:(NSString*)name;
@property(readonly) int intValue;
@property(readonly) double doubleValue;
// Brackets are calls as well: @[a, b] uses arrayWithObjects:count:, list[0] uses
// objectAtIndexedSubscript:, and a for-in loop looks for
// countByEnumeratingWithState:objects:count:. Without these the sources could not use the short
// forms.
@end @interface NSArray<Kind> : NSObject
+ (instancetype)arrayWithObjects:(const id[])objects count:(NSUInteger)count;
- (Kind)objectAtIndexedSubscript:(NSUInteger)index;
- (NSUInteger)countByEnumeratingWithState:(void*)state
                                  objects:(id __unsafe_unretained[])objects
                                    count:(NSUInteger)count;
// Kind carries the element's type through: the first of an NSArray<PHPickerResult*> is a
// PHPickerResult*, so its itemProvider can be read without a cast.
@property(readonly) Kind firstObject;
@end
@interface NSDictionary : NSObject
+ (instancetype)dictionaryWithObjects:(const id[])objects
                              forKeys:(const id[])keys
                                count:(NSUInteger)count;
- (id)objectForKeyedSubscript:(id)key;
// This class takes no type names, so NSDictionary<A, B> does not compile here, and a value read by
// info[key] is a bare id.
@end
NS_OUTLINE(NSData)
+ (instancetype)dataWithContentsOfFile:(NSString*)path;
- (BOOL)writeToFile:(NSString*)path atomically:(BOOL)whole;
// The options are a plain number, as no named ones are declared; 0 fits.
@end NS_OUTLINE(NSJSONSerialization) + (NSData*)dataWithJSONObject : (id)object options
    : (NSUInteger)options error : (NSError**)error;
+ (id)JSONObjectWithData:(NSData*)data options:(NSUInteger)options error:(NSError**)error;
@end NS_OUTLINE(NSURL) + (NSURL*)fileURLWithPath : (NSString*)path;
// A class property can be read as NSDate.date or as [NSDate date]; the one declaration serves
// both.
@end NS_OUTLINE(NSDate) @property(class, readonly) NSDate* date;
@property(readonly) NSTimeInterval timeIntervalSince1970;
@end NS_OUTLINE(NSFileManager) @property(class, readonly) NSFileManager* defaultManager;
- (BOOL)removeItemAtPath:(NSString*)path error:(NSError**)error;
- (BOOL)createDirectoryAtPath:(NSString*)path
    withIntermediateDirectories:(BOOL)all
                     attributes:(NSDictionary*)with
                          error:(NSError**)error;
@end NS_OUTLINE(NSOperationQueue) @property(class, readonly) NSOperationQueue* mainQueue;
- (void)addOperationWithBlock:(void (^)(void))work;
@end NS_OUTLINE(NSNotification) @property(readonly) NSDictionary* userInfo;
@end NS_OUTLINE(NSNotificationCenter)
    @property(class, readonly) NSNotificationCenter* defaultCenter;
- (id)addObserverForName:(NSString*)name
                  object:(id)object
                   queue:(NSOperationQueue*)queue
              usingBlock:(void (^)(NSNotification*))hear;
@end NS_OUTLINE(NSTimer) + (NSTimer*)scheduledTimerWithTimeInterval
    : (NSTimeInterval)seconds repeats : (BOOL)again block : (void (^)(NSTimer*))work;
// Takes any Class, where the system asks for one that can be read from a provider, so a wrong
// class is not noticed here.
@end NS_OUTLINE(NSItemProvider) - (id)loadObjectOfClass : (Class)kind completionHandler
    : (void (^)(id object, NSError* error))hear;
// A value from a dictionary is an id, and a message to it compiles only if some class declares it.
// The system has this one on NSValue; here it hangs on NSObject, so it compiles for every object.
@end @interface NSObject(Rectangles)
@property(readonly) CGRect CGRectValue;
@end

typedef void (^dispatch_block_t)(void);
// Queues are bare ids here, so the compiler does not tell them from other objects.
id dispatch_get_main_queue(void);
void dispatch_async(id queue, dispatch_block_t work);

extern NSString *const UIKeyboardWillChangeFrameNotification,
    *const UIKeyboardFrameEndUserInfoKey, *const UIApplicationDidFinishLaunchingNotification,
                                              *const UIFontTextStyleBody,
                                                  *const UIImagePickerControllerOriginalImage;
NS_OUTLINE(UIFont)
+ (UIFont*)preferredFontForTextStyle:(NSString*)style;
@property(readonly) CGFloat pointSize;
@end NS_OUTLINE(UIScreen) @property(class, readonly) UIScreen* mainScreen;
// bounds counts points, and this is the number of pixels to a point: 390 points at 3 are 1170
// pixels.
@property(readonly) CGFloat nativeScale;
@property(readonly) CGRect bounds;
@end NS_OUTLINE(UIColor) + (UIColor*)colorNamed : (NSString*)name;
// The enums here list only some of the system's values, so each needs its real number written out;
// counted from 0, this one would be wrong.
@end enum UIViewContentMode { UIViewContentModeCenter = 4 };
NS_OUTLINE(UIView)
@property(readonly) CGRect bounds;
@property UIColor* backgroundColor;
@property UIViewContentMode contentMode;
// The getter has a name of its own: view.hidden reads and sets, but as a message it is [view
// isHidden].
@property(getter=isHidden) BOOL hidden;
- (instancetype)initWithFrame:(CGRect)frame;
@property(readonly) UIEdgeInsets safeAreaInsets;
- (CGRect)convertRect:(CGRect)rect fromWindow:(UIWindow*)window;
@end NS_OUTLINE(UIPopoverPresentationController) @property UIView* sourceView;
@property CGRect sourceRect;
@end NS_OUTLINE(UIViewController) @property UIView* view;
- (void)setNeedsUpdateOfSupportedInterfaceOrientations;
@property(getter=isModalInPresentation) BOOL modalInPresentation;
@property(readonly) UIPopoverPresentationController* popoverPresentationController;
- (void)presentViewController:(UIViewController*)other
                     animated:(BOOL)animated
                   completion:(void (^)(void))done;
- (void)dismissViewControllerAnimated:(BOOL)animated completion:(void (^)(void))done;
@end extern const CGFloat UIWindowLevelNormal;
@interface UIWindow : UIView
@property(readonly) UIScreen* screen;
@property UIViewController* rootViewController;
@property CGFloat windowLevel;
- (CGRect)convertRect:(CGRect)rect fromWindow:(UIWindow*)window;
@end
@protocol UIApplicationDelegate <NSObject>
@property UIWindow* window;
@end
NS_OUTLINE(UIApplication)
@property(class, readonly) UIApplication* sharedApplication;
// Known only by its protocol, so of the sources' own delegate class just `window` and the NSObject
// methods can be reached without a cast.
@property(readonly) id<UIApplicationDelegate> delegate;
@end typedef NSString* UIActivityType;
@interface UIActivityViewController : UIViewController
- (instancetype)initWithActivityItems:(NSArray*)items applicationActivities:(NSArray*)own;
// A block starts out on the stack. It is copied because it is called later, when the function that
// set it has long returned.
@property(copy) void (^completionWithItemsHandler)
    (NSString* kind, BOOL done, NSArray* items, NSError* error);
@end
enum UIImpactFeedbackStyle { UIImpactFeedbackStyleMedium = 1 };
NS_OUTLINE(UIImpactFeedbackGenerator)
- (instancetype)initWithStyle:(UIImpactFeedbackStyle)style;
- (void)impactOccurredWithIntensity:(CGFloat)strength;
@end NS_OUTLINE(UIImage) + (UIImage*)imageNamed : (NSString*)name;
@property(readonly) CGSize size;
@property(readonly) CGFloat scale;
- (void)drawInRect:(CGRect)rect;
@end @interface UIImageView : UIView
- (instancetype)initWithImage:(UIImage*)image;
@end
enum UIGraphicsImageRendererFormatRange { UIGraphicsImageRendererFormatRangeStandard = 2 };
// The scale sets the pixels to a point: a size of 1000 by 1000 gives 3000 by 3000 pixels at scale
// 3 and as many as its points at scale 1.
NS_OUTLINE(UIGraphicsImageRendererFormat)
@property CGFloat scale;
@property UIGraphicsImageRendererFormatRange preferredRange;
// The context needs no members: drawInRect: draws into whichever is current while the block runs.
@end NS_OUTLINE(UIGraphicsImageRendererContext) @end NS_OUTLINE(UIGraphicsImageRenderer) -
    (instancetype)initWithSize : (CGSize)size format : (UIGraphicsImageRendererFormat*)format;
- (NSData*)JPEGDataWithCompressionQuality:(CGFloat)quality
                                  actions:(void (^)(UIGraphicsImageRendererContext*))draw;
@end enum UIImagePickerControllerSourceType { UIImagePickerControllerSourceTypeCamera = 1 };
@class UIImagePickerController;
// This protocol and the next are empty, so a misspelt delegate method passes the check and is
// simply not called on the phone.
@protocol UINavigationControllerDelegate
@end
@protocol UIImagePickerControllerDelegate
@end
@interface UIImagePickerController : UIViewController
+ (BOOL)isSourceTypeAvailable:(UIImagePickerControllerSourceType)type;
@property UIImagePickerControllerSourceType sourceType;
// The delegate must adopt both protocols, or assigning it draws a warning.
@property id<UIImagePickerControllerDelegate, UINavigationControllerDelegate> delegate;
@end

NS_OUTLINE(PHPickerFilter)
@property(class, readonly) PHPickerFilter* imagesFilter;
@end NS_OUTLINE(PHPickerConfiguration) @property PHPickerFilter* filter;
@end NS_OUTLINE(PHPickerResult) @property(readonly) NSItemProvider* itemProvider;
@end @class PHPickerViewController;
@protocol PHPickerViewControllerDelegate
- (void)picker:(PHPickerViewController*)picker didFinishPicking:(NSArray<PHPickerResult*>*)results;
@end
@interface PHPickerViewController : UIViewController
- (instancetype)initWithConfiguration:(PHPickerConfiguration*)configuration;
// The system holds this delegate weakly, which the outline does not show; whoever sets it must
// keep the object alive.
@property id<PHPickerViewControllerDelegate> delegate;
@end
enum PHAccessLevel { PHAccessLevelAddOnly = 1 };
enum PHAuthorizationStatus { PHAuthorizationStatusAuthorized = 3 };
NS_OUTLINE(PHAssetChangeRequest)
+ (instancetype)creationRequestForAssetFromImageAtFileURL:(NSURL*)file;
// A creation request counts only inside the block given to performChanges:, which is why the two
// are used together.
@end NS_OUTLINE(PHPhotoLibrary) + (void)requestAuthorizationForAccessLevel
    : (PHAccessLevel)level handler : (void (^)(PHAuthorizationStatus))hear;
+ (PHPhotoLibrary*)sharedPhotoLibrary;
- (void)performChanges:(dispatch_block_t)change
     completionHandler:(void (^)(BOOL done, NSError* error))hear;
@end

    enum UNAuthorizationOptions : NSUInteger {
        // Each option is a bit of its own, so that they can be joined: sound and alert together
        // are 2 | 4 = 6.
        UNAuthorizationOptionSound = 2,
        UNAuthorizationOptionAlert = 4
    };
// In C++ the | of two such values is a number, which does not turn back into the enum by itself.
// Both sides are cast to numbers first, since a | b on the enum would call this operator again.
inline UNAuthorizationOptions operator|(UNAuthorizationOptions a, UNAuthorizationOptions b) {
    return static_cast<UNAuthorizationOptions>(static_cast<NSUInteger>(a) |
                                               static_cast<NSUInteger>(b));
}
// Counted from 0, so the order is part of the meaning: not determined is 0 and denied is 1, as in
// the system.
enum UNAuthorizationStatus { UNAuthorizationStatusNotDetermined, UNAuthorizationStatusDenied };
NS_OUTLINE(UNNotificationContent)
@property(readonly) NSDictionary* userInfo;
@end @interface UNMutableNotificationContent : UNNotificationContent
@property NSString *title, *body;
// Declared again without readonly: the parent only lets it be read, and this class adds the
// setter.
@property NSDictionary* userInfo;
@end
NS_OUTLINE(UNNotificationTrigger)
@end @interface UNTimeIntervalNotificationTrigger : UNNotificationTrigger
+ (instancetype)triggerWithTimeInterval:(NSTimeInterval)seconds repeats:(BOOL)again;
@end
NS_OUTLINE(UNNotificationRequest)
+ (instancetype)requestWithIdentifier:(NSString*)name
                              content:(UNNotificationContent*)content
                              trigger:(UNNotificationTrigger*)trigger;
@property(readonly) NSString* identifier;
@property(readonly) UNNotificationContent* content;
@end NS_OUTLINE(UNNotification) @property(readonly) UNNotificationRequest* request;
// From an answered notification back to its data the way is
// response.notification.request.content.userInfo; each link is declared before the one that leads
// to it.
@end NS_OUTLINE(UNNotificationResponse) @property(readonly) UNNotification* notification;
@end NS_OUTLINE(UNNotificationSettings)
    @property(readonly) UNAuthorizationStatus authorizationStatus;
@end @protocol UNUserNotificationCenterDelegate
@end
NS_OUTLINE(UNUserNotificationCenter)
+ (UNUserNotificationCenter*)currentNotificationCenter;
// Its protocol is empty as well, so the names of the methods that hear of notifications are not
// checked here.
@property id<UNUserNotificationCenterDelegate> delegate;
- (void)removeAllPendingNotificationRequests;
- (void)addNotificationRequest:(UNNotificationRequest*)request
         withCompletionHandler:(void (^)(NSError*))hear;
- (void)requestAuthorizationWithOptions:(UNAuthorizationOptions)options
                      completionHandler:(void (^)(BOOL, NSError*))hear;
- (void)getNotificationSettingsWithCompletionHandler:(void (^)(UNNotificationSettings*))hear;
@end
