// Built for iOS only. The game asks for photos, the album, sharing and reminders in small notes in
// the player's folder (native_notes.h); here the phone reads and answers them.
#import <Photos/Photos.h>
#import <PhotosUI/PhotosUI.h>
#import <UIKit/UIKit.h>
#import <UserNotifications/UserNotifications.h>
#include <unistd.h>

#include <algorithm>

#include "platform/device/folders.h"

void cover_screen();  // native_ios.mm

namespace {

constexpr double LOOKS_EVERY_S = 0.25;
constexpr double LONGEST_SIDE = 2048;  // pixels of a photo that the game gets

NSString* place(NSString* name) {
    return [@(user_folder().c_str()) stringByAppendingPathComponent:name];
}

void write(NSDictionary* note, NSString* name) {
    NSData* text = [NSJSONSerialization dataWithJSONObject:note options:0 error:nil];
    [text writeToFile:place(name) atomically:YES];
}

// What this run of the game has asked for since the last look.
NSDictionary* take(NSString* name) {
    NSData* text = [NSData dataWithContentsOfFile:place(name)];
    if (!text)
        return nil;
    [NSFileManager.defaultManager removeItemAtPath:place(name) error:nil];
    NSDictionary* note = [NSJSONSerialization JSONObjectWithData:text options:0 error:nil];
    const bool ours = [note isKindOfClass:NSDictionary.class] &&
                      [note[@"process_id"] intValue] == ::getpid();
    return ours ? note : nil;
}

// Upright, no larger than needed, and in the colours that the game reckons with.
NSData* as_jpeg(UIImage* photo) {
    const double most = std::max(photo.size.width, photo.size.height) * photo.scale;
    const double shrink = std::min(1.0, LONGEST_SIDE / std::max(most, 1.0)) * photo.scale;
    const CGSize size = CGSizeMake(photo.size.width * shrink, photo.size.height * shrink);
    UIGraphicsImageRendererFormat* format = [UIGraphicsImageRendererFormat new];
    format.scale = 1;
    format.preferredRange = UIGraphicsImageRendererFormatRangeStandard;
    UIGraphicsImageRenderer* paper = [[UIGraphicsImageRenderer alloc] initWithSize:size
                                                                            format:format];
    return [paper JPEGDataWithCompressionQuality:0.92
                                         actions:^(UIGraphicsImageRendererContext*) {
                                           [photo drawInRect:CGRectMake(0, 0, size.width,
                                                                        size.height)];
                                         }];
}

}  // namespace

@interface MossgladeRequests
    : NSObject <PHPickerViewControllerDelegate, UIImagePickerControllerDelegate,
                UINavigationControllerDelegate, UNUserNotificationCenterDelegate>
@end

@implementation MossgladeRequests {
    NSString* _photo;  // the request that the player is answering
}

+ (MossgladeRequests*)phone {
    static MossgladeRequests* const phone = [MossgladeRequests new];
    return phone;
}

// A reminder that opens the closed app is told at the end of its launch, before the game begins.
+ (void)load {
    [NSNotificationCenter.defaultCenter
        addObserverForName:UIApplicationDidFinishLaunchingNotification
                    object:nil
                     queue:nil
                usingBlock:^(NSNotification*) {
                  UNUserNotificationCenter.currentNotificationCenter.delegate = self.phone;
                  cover_screen();
                }];
}

- (void)look {
    if (NSDictionary* request = take(@"mossglade_photo_request.json"))
        [self pick:request];
    if (NSDictionary* request = take(@"mossglade_album_request.json"))
        [self keepInAlbum:request];
    if (NSDictionary* request = take(@"mossglade_share_request.json"))
        [self share:request];
    if (NSDictionary* request = take(@"mossglade_notify_schedule.json"))
        [self remind:request[@"items"]];
    if (take(@"mossglade_notify_permission.json"))
        [self askToRemind];
}

- (UIViewController*)room {
    return UIApplication.sharedApplication.delegate.window.rootViewController;
}

// --- One photo ---

- (void)pick:(NSDictionary*)request {
    if ([request[@"action"] isEqual:@"cancel"]) {
        if (_photo)
            [self.room dismissViewControllerAnimated:YES completion:nil];
        _photo = nil;
        return;
    }
    NSString* photo = _photo = request[@"id"];
    UIViewController* shown = nil;
    if (![request[@"source"] isEqual:@"camera"]) {
        PHPickerConfiguration* wish = [PHPickerConfiguration new];
        wish.filter = PHPickerFilter.imagesFilter;
        PHPickerViewController* album = [[PHPickerViewController alloc] initWithConfiguration:wish];
        album.delegate = self;
        shown = album;
    } else if ([UIImagePickerController
                   isSourceTypeAvailable:UIImagePickerControllerSourceTypeCamera]) {
        UIImagePickerController* camera = [UIImagePickerController new];
        camera.sourceType = UIImagePickerControllerSourceTypeCamera;
        camera.delegate = self;
        shown = camera;
    } else {
        return [self tellPhoto:@"camera_unavailable"];
    }
    shown.modalInPresentation = YES;  // pulled away it would tell nobody
    [self.room presentViewController:shown
                            animated:YES
                          completion:^{
                            write(@{@"id" : photo, @"phase" : @"presented"},
                                  @"mossglade_photo_native_state.json");
                          }];
}

- (void)picker:(PHPickerViewController*)picker
    didFinishPicking:(NSArray<PHPickerResult*>*)results {
    [picker dismissViewControllerAnimated:YES completion:nil];
    NSItemProvider* chosen = results.firstObject.itemProvider;
    if (!chosen)
        return [self tellPhoto:@"cancelled"];
    [chosen loadObjectOfClass:UIImage.class
            completionHandler:^(id photo, NSError*) {
              dispatch_async(dispatch_get_main_queue(), ^{
                [self handOver:photo];
              });
            }];
}

- (void)imagePickerController:(UIImagePickerController*)camera
    didFinishPickingMediaWithInfo:(NSDictionary*)info {
    [camera dismissViewControllerAnimated:YES completion:nil];
    [self handOver:info[UIImagePickerControllerOriginalImage]];
}

- (void)imagePickerControllerDidCancel:(UIImagePickerController*)camera {
    [camera dismissViewControllerAnimated:YES completion:nil];
    [self tellPhoto:@"cancelled"];
}

- (void)handOver:(UIImage*)photo {
    if (!_photo)
        return;  // given up meanwhile
    NSString* inbox = place(@"photo_inbox");
    [NSFileManager.defaultManager createDirectoryAtPath:inbox
                            withIntermediateDirectories:YES
                                             attributes:nil
                                                  error:nil];
    NSString* file = [inbox stringByAppendingPathComponent:[_photo stringByAppendingString:@".jpg"]];
    const bool kept = photo && [as_jpeg(photo) writeToFile:file atomically:YES];
    [self tellPhoto:kept ? @"selected" : @"failed"];
}

- (void)tellPhoto:(NSString*)status {
    if (_photo)
        write(@{
            @"id" : _photo,
            @"status" : status,
            @"file" : [_photo stringByAppendingString:@".jpg"]
        },
              @"mossglade_photo_response.json");
    _photo = nil;
}

// --- What leaves the game ---

- (void)keepInAlbum:(NSDictionary*)request {
    NSURL* picture = [NSURL fileURLWithPath:place(request[@"file"])];
    const auto tell = ^(NSString* status) {
      write(@{@"id" : request[@"id"], @"status" : status}, @"mossglade_album_response.json");
    };
    [PHPhotoLibrary
        requestAuthorizationForAccessLevel:PHAccessLevelAddOnly
                                   handler:^(PHAuthorizationStatus allowed) {
                                     if (allowed != PHAuthorizationStatusAuthorized)
                                         return tell(@"denied");
                                     [PHPhotoLibrary.sharedPhotoLibrary
                                         performChanges:^{
                                           [PHAssetChangeRequest
                                               creationRequestForAssetFromImageAtFileURL:picture];
                                         }
                                         completionHandler:^(BOOL saved, NSError*) {
                                           tell(saved ? @"saved" : @"error");
                                         }];
                                   }];
}

- (void)share:(NSDictionary*)request {
    NSString* file = [place(@"usage/export") stringByAppendingPathComponent:request[@"file"]];
    UIActivityViewController* sheet =
        [[UIActivityViewController alloc] initWithActivityItems:@[ [NSURL fileURLWithPath:file] ]
                                          applicationActivities:nil];
    sheet.completionWithItemsHandler = ^(UIActivityType, BOOL done, NSArray*, NSError*) {
      write(@{@"id" : request[@"id"], @"status" : done ? @"shared" : @"cancelled"},
            @"mossglade_share_response.json");
    };
    // A tablet hangs it on a place of the screen.
    UIView* view = self.room.view;
    sheet.popoverPresentationController.sourceView = view;
    sheet.popoverPresentationController.sourceRect =
        CGRectMake(CGRectGetMidX(view.bounds), CGRectGetMidY(view.bounds), 1, 1);
    [self.room presentViewController:sheet animated:YES completion:nil];
}

// --- Reminders ---

// In place of all earlier ones. What is due already is not shown late.
- (void)remind:(NSArray*)items {
    UNUserNotificationCenter* shelf = UNUserNotificationCenter.currentNotificationCenter;
    [shelf removeAllPendingNotificationRequests];
    for (NSDictionary* item in items) {
        const double wait = [item[@"at"] doubleValue] - NSDate.date.timeIntervalSince1970;
        if (wait <= 0)
            continue;
        UNMutableNotificationContent* words = [UNMutableNotificationContent new];
        words.title = item[@"title"];
        words.body = item[@"body"];
        words.userInfo = @{@"kind" : item[@"kind"]};
        UNTimeIntervalNotificationTrigger* when =
            [UNTimeIntervalNotificationTrigger triggerWithTimeInterval:wait repeats:NO];
        [shelf addNotificationRequest:[UNNotificationRequest requestWithIdentifier:item[@"id"]
                                                                           content:words
                                                                           trigger:when]
                withCompletionHandler:nil];
    }
}

- (void)askToRemind {
    [UNUserNotificationCenter.currentNotificationCenter
        requestAuthorizationWithOptions:UNAuthorizationOptionAlert | UNAuthorizationOptionSound
                      completionHandler:^(BOOL, NSError*) {
                        [self tellWhetherToRemind];
                      }];
}

- (void)tellWhetherToRemind {
    [UNUserNotificationCenter.currentNotificationCenter
        getNotificationSettingsWithCompletionHandler:^(UNNotificationSettings* settings) {
          const UNAuthorizationStatus status = settings.authorizationStatus;
          write(@{
              @"permission" : status == UNAuthorizationStatusNotDetermined ? @"unknown"
              : status == UNAuthorizationStatusDenied                      ? @"denied"
                                                                           : @"granted"
          },
                @"mossglade_notify_state.json");
        }];
}

- (void)userNotificationCenter:(UNUserNotificationCenter*)shelf
    didReceiveNotificationResponse:(UNNotificationResponse*)opened
             withCompletionHandler:(void (^)())done {
    UNNotificationRequest* request = opened.notification.request;
    write(@{
        @"id" : request.identifier,
        @"kind" : request.content.userInfo[@"kind"],
        @"at" : @(static_cast<long long>(NSDate.date.timeIntervalSince1970))
    },
          @"mossglade_notify_opened.json");
    done();
}

@end

void answer_requests() {
    MossgladeRequests* const phone = MossgladeRequests.phone;
    // The game's folders are known by its first look.
    [NSTimer scheduledTimerWithTimeInterval:LOOKS_EVERY_S
                                    repeats:YES
                                      block:^(NSTimer*) {
                                        [phone look];
                                      }];
    [NSOperationQueue.mainQueue addOperationWithBlock:^{
      [phone tellWhetherToRemind];
    }];
}
