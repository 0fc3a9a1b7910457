/*
 * Gives a helper thread an EGL context that draws into a small pbuffer, in steps on two threads.
 * The maker runs beside the window's context and settles a display and a config, no more. `enter`
 * then creates context and surface on the helper thread and makes them current, and `leave` takes
 * them down there. The handles wait in `Inside`, each starting as "none", so `leave` can tell how
 * far `enter` came. On Apple systems the maker gives null and the rest does nothing.
 */
#include "platform/device/side_context.h"

#ifdef __APPLE__

struct SideContext::Inside {};
std::unique_ptr<SideContext> SideContext::like_the_windows() {
    return nullptr;  // an iPhone gives no programs away
}
SideContext::~SideContext() = default;
bool SideContext::enter() {
    return false;
}
void SideContext::leave() {}

#else

#include <epoxy/egl.h>

#ifdef __linux__
#include <sys/resource.h>
#endif

struct SideContext::Inside {
    EGLDisplay display = EGL_NO_DISPLAY;
    EGLConfig config = nullptr;
    EGLSurface surface = EGL_NO_SURFACE;
    EGLContext context = EGL_NO_CONTEXT;
};

std::unique_ptr<SideContext> SideContext::like_the_windows() {
    EGLDisplay display = eglGetCurrentDisplay();
    EGLint number = 0;
    if (display != EGL_NO_DISPLAY) {
        // Asks which config the window's context was made with. If none is current, `number` stays
        // 0 and the choice below goes by properties.
        eglQueryContext(display, eglGetCurrentContext(), EGL_CONFIG_ID, &number);
    } else {  // the window came by another way, as on X
        display = eglGetDisplay(EGL_DEFAULT_DISPLAY);
        if (display == EGL_NO_DISPLAY || !eglInitialize(display, nullptr, nullptr))
            return nullptr;
    }
    // With number 7 this asks for config 7 and no other; with 0, `alike` takes the first ES 3
    // config with pbuffers and at least 8 bits a colour.
    const EGLint same[] = {EGL_CONFIG_ID, number, EGL_NONE};
    const EGLint alike[] = {EGL_SURFACE_TYPE,
                            EGL_PBUFFER_BIT,
                            EGL_RENDERABLE_TYPE,
                            EGL_OPENGL_ES3_BIT,
                            EGL_RED_SIZE,
                            8,
                            EGL_GREEN_SIZE,
                            8,
                            EGL_BLUE_SIZE,
                            8,
                            EGL_NONE};
    EGLint found = 0, surfaces = 0;
    EGLConfig config = nullptr;
    // EGL ignores other wishes when a config id is given, so the window's own config may lack
    // pbuffers. Hence the separate question.
    if (!eglChooseConfig(display, number ? same : alike, &config, 1, &found) || found < 1 ||
        !eglGetConfigAttrib(display, config, EGL_SURFACE_TYPE, &surfaces) ||
        !(surfaces & EGL_PBUFFER_BIT))
        return nullptr;
    std::unique_ptr<SideContext> made(new SideContext);
    made->inside_ = std::make_unique<Inside>(Inside{display, config});
    return made;
}

SideContext::~SideContext() = default;

bool SideContext::enter() {
#ifdef __linux__
    constexpr int BEHIND = 5;  // a third of the others' share where not all can work at once
    setpriority(PRIO_PROCESS, 0, BEHIND);  // of this thread alone
#endif
    constexpr EGLint VERSION[] = {EGL_CONTEXT_CLIENT_VERSION, 3, EGL_NONE};
    constexpr EGLint SIZE[] = {EGL_WIDTH, WIDTH, EGL_HEIGHT, HEIGHT, EGL_NONE};
    Inside& in = *inside_;
    // The bound API belongs to the thread, so it is set here, before the context is created.
    eglBindAPI(EGL_OPENGL_ES_API);
    in.context = eglCreateContext(in.display, in.config, EGL_NO_CONTEXT, VERSION);
    in.surface = eglCreatePbufferSurface(in.display, in.config, SIZE);
    return in.context != EGL_NO_CONTEXT && in.surface != EGL_NO_SURFACE &&
           eglMakeCurrent(in.display, in.surface, in.surface, in.context);
}

void SideContext::leave() {
    Inside& in = *inside_;
    // EGL puts off destroying what is still current, so both are let go first.
    eglMakeCurrent(in.display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    if (in.surface != EGL_NO_SURFACE)
        eglDestroySurface(in.display, in.surface);
    if (in.context != EGL_NO_CONTEXT)
        eglDestroyContext(in.display, in.context);
    eglReleaseThread();
}

#endif
