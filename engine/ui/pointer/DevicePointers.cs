/*
 * Appends the pointers of this frame to the caller's list, one for each touch, or one for the
 * mouse when there are no touches.
 */
using Engine.Inputs;

namespace Engine.UI;

/// <summary>The fingers of this frame, or without any the mouse.</summary>
static class DevicePointers {
    public static void Read(List<PointerState> into) {
        var touches = Devices.Touches;
        foreach (var touch in touches) {
            bool isDown = touch.IsDown;
            // Id 0 belongs to the mouse, so finger 0 becomes 1. A touch presses bit 1, as the left
            // button does, and one no longer down counts as released.
            into.Add(new(touch.Finger + 1, touch.Position, default, isDown ? 1 : 0, touch.Phase == TouchPhase.Began ? 1 : 0, isDown ? 0 : 1) {
                At = Devices.TimeOf(touch.Finger), IsLeaving = !isDown, IsCancelled = touch.Phase == TouchPhase.Cancelled
            });
        }
        if (touches.Count > 0 || Devices.IsMouseLifted) return;
        bool isCancelled = ((Devices.StateOf(Key.MouseLeft) | Devices.StateOf(Key.MouseRight) | Devices.StateOf(Key.MouseMiddle)) & KeyState.Cancelled) != 0;
        into.Add(new(0, Input.MousePosition, Input.Wheel, Buttons(KeyState.Down), Buttons(KeyState.WentDown), Buttons(KeyState.WentUp)) {
            At = Devices.TimeOf(0), IsCancelled = isCancelled
        });
    }

    /// <summary>
    /// Left and middle together give 1 | 4 = 5.
    /// </summary>
    static int Buttons(KeyState state) => Bit(Key.MouseLeft, state, 1) | Bit(Key.MouseRight, state, 2) | Bit(Key.MouseMiddle, state, 4);
    static int Bit(Key key, KeyState state, int bit) => (Devices.StateOf(key) & state) != 0 ? bit : 0;
}
