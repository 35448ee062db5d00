/*
 * Hands key presses, typed text and unfinished input method text from the window's events to
 * TextInput, once Start has subscribed Take. Releases are passed over, since a stroke is only a
 * press or a repeat.
 */
using System.Runtime.InteropServices;
using SDL;

namespace Engine.Inputs;

/// <summary>What is typed in the window.</summary>
internal static unsafe class WindowKeys {
    public static void Start() => Screen.EventTaken += Take;

    static void Take(ref SDL_Event e) {
        switch (e.Type) {
            case SDL_EventType.SDL_EVENT_KEY_DOWN:
                // The modifiers come from the event itself, as they were at the press; either
                // side's key is enough.
                if (KeyCodes.Of(e.key.scancode) is not Key.None and var key) TextInput.TakeKey(key, (e.key.mod & SDL_Keymod.SDL_KMOD_SHIFT) != 0, (e.key.mod & SDL_Keymod.SDL_KMOD_CTRL) != 0);
                break;
            case SDL_EventType.SDL_EVENT_TEXT_INPUT: TextInput.TakeText(Marshal.PtrToStringUTF8((nint)e.text.text) ?? ""); break;
            case SDL_EventType.SDL_EVENT_TEXT_EDITING: TextInput.TakeComposition(Marshal.PtrToStringUTF8((nint)e.edit.text) ?? ""); break;
        }
    }
}
