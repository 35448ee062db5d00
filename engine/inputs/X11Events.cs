using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using SDL;
using static SDL.SDL3;

namespace Engine.Inputs;

/// <summary>
/// On X11 events are stamped as they are read, so those of a slow frame all come at once. The display knows when they happened:
/// here they get its times back. And each click comes twice, from the mouse and from the pointer that it moves: here it counts once.
/// Other systems do both by themselves.
/// </summary>
static unsafe class X11Events {
    const int KeyPress = 2, ButtonPress = 4, ButtonRelease = 5, MotionNotify = 6, GenericEvent = 35;
    const int TimeOfEvent = 56, KindOfGeneric = 36, DataOfGeneric = 48, TimeOfData = 40, DeviceOfData = 48, SourceOfData = 52;  // bytes from the start

    static uint last;                                   // milliseconds of the display, which begin anew after 49 days
    static long displayTime, ahead;                     // the same without that; the least by which our clock was ahead of it
    static uint pressLeftOut, releaseLeftOut;           // when the mouse did what the library took no notice of
    static ulong happened;                              // by our clock, in nanoseconds; 0: what is being read has no time

    public static void Start() {
        if (SDL_GetCurrentVideoDriver() != "x11" || sizeof(nint) != 8) return;
        (last, displayTime, ahead, happened) = (0, 0, long.MaxValue, 0);
        SDL_SetX11EventHook(&Read, 0);
        SDL_SetEventFilter(&Stamp, 0);
    }

    public static void Stop() {
        SDL_SetX11EventHook(null, 0);
        SDL_SetEventFilter(null, 0);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static SDLBool Read(nint _, nint e) {
        int kind = *(int*)e;
        nint data = kind == GenericEvent ? *(nint*)(e + DataOfGeneric) : 0;
        uint time = kind is >= KeyPress and <= MotionNotify ? *(uint*)(e + TimeOfEvent) : data != 0 ? *(uint*)(data + TimeOfData) : 0;
        happened = 0;
        // A window manager that looks at clicks first holds back those of the pointer. They would come after the release, as another click.
        // Only the click that brings the window to the front is the pointer's: there the library leaves out the mouse's own.
        if (data != 0 && *(int*)(e + KindOfGeneric) is ButtonPress or ButtonRelease) {
            ref uint leftOut = ref *(int*)(e + KindOfGeneric) == ButtonPress ? ref pressLeftOut : ref releaseLeftOut;
            if (*(int*)(data + DeviceOfData) == *(int*)(data + SourceOfData)) leftOut = time;       // unless Stamp hears of it
            else if (leftOut != time) return false;
        }
        if (time == 0) return true;
        displayTime = last == 0 ? time : displayTime + (int)(time - last);
        last = time;
        long now = (long)SDL_GetTicksNS();
        ahead = Math.Min(ahead, now - displayTime * 1_000_000);
        happened = (ulong)Math.Clamp(displayTime * 1_000_000 + ahead, 1, now);
        return true;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static SDLBool Stamp(nint _, SDL_Event* e) {
        if (e->Type is SDL_EventType.SDL_EVENT_MOUSE_BUTTON_DOWN or SDL_EventType.SDL_EVENT_MOUSE_WHEEL) pressLeftOut = 0;
        if (e->Type == SDL_EventType.SDL_EVENT_MOUSE_BUTTON_UP) releaseLeftOut = 0;
        if (happened != 0 && e->Type is >= SDL_EventType.SDL_EVENT_KEY_DOWN and <= SDL_EventType.SDL_EVENT_MOUSE_WHEEL
            or >= SDL_EventType.SDL_EVENT_FINGER_DOWN and <= SDL_EventType.SDL_EVENT_FINGER_CANCELED)
            e->common.timestamp = happened;
        return true;
    }
}
