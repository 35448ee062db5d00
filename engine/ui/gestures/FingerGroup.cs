/*
 * Follows up to two fingers and turns their movement and timing into gestures. In each frame
 * Gestures gives the fingers that began to Take, then the whole list to Follow, where one finger
 * leads to a drag, a long press or Lift, and two lead to Pinch. Listeners run in the middle of
 * this and may come back through LetGo, so state is written before the event it leads to.
 */
using Engine.Inputs;

namespace Engine.UI;

/// <summary>The fingers that went down on the UI, or the others: one taps, presses long or drags, two pinch.</summary>
sealed class FingerGroup(bool overUI) {
    int first = -1, second = -1;                        // the fingers that count; -1: none
    Vector2 firstAt, secondAt;                          // at the event before
    Vector2 pressedAt, tappedAt;
    /// <summary>
    /// With negative infinity the pause before the next press is infinite, so that tap counts as a
    /// first one. A double tap sets it again: three quick taps give Taps 1, 2, 1.
    /// </summary>
    double pressTime, tapTime = double.NegativeInfinity;
    bool mayTap, mayPressLong, isDragging;

    public void Take(in Touch finger) {
        if (first < 0) {
            (first, firstAt, pressedAt, pressTime) = (finger.Finger, finger.Position, finger.Position, Devices.TimeOf(finger.Finger));
            (mayTap, mayPressLong) = (true, true);
        } else if (second < 0) {
            // Two fingers pinch and don't drag, so a running drag ends here. A third finger
            // changes nothing.
            EndDrag(firstAt);
            (second, secondAt) = (finger.Finger, finger.Position);
            mayTap = mayPressLong = false;
        }
    }

    public void Follow(List<Touch> fingers) {
        if (first < 0) return;
        var one = Find(fingers, first, firstAt);
        if (second >= 0) Pinch(one, Find(fingers, second, secondAt));
        else Follow(one);
    }

    public void LetGo() {
        EndDrag(firstAt);
        (first, second, tapTime) = (-1, -1, double.NegativeInfinity);
    }

    void Follow(in Touch finger) {
        var at = finger.Position;
        // Without the inequality a threshold of 0 would start a drag under a resting finger. This
        // stands before the check for lifting, so a finger that goes far and lifts within one
        // frame gives a drag and no tap.
        if (!isDragging && at != pressedAt && Vector2.DistanceSquared(at, pressedAt) >= (float)Pointer.DragThreshold * Pointer.DragThreshold) {
            (isDragging, mayTap, mayPressLong, firstAt) = (true, false, false, pressedAt);
            Gestures.RaiseDragStarted(Gestures.One(first, pressedAt, default, overUI));
            if (first < 0) return;                      // a listener has switched gestures off
        }
        if (!finger.IsDown) { Lift(finger); return; }
        // Until the drag starts firstAt stays at the press, so the first movement includes the way
        // to the threshold.
        if (isDragging && at != firstAt) {
            var movement = at - firstAt;
            firstAt = at;
            Gestures.RaiseDragged(Gestures.One(first, at, movement, overUI));
        }
        if (!mayPressLong || Devices.Now - pressTime < Gestures.LongPressSeconds) return;
        mayTap = mayPressLong = false;
        Gestures.RaiseLongPressed(Gestures.One(first, at, at - firstAt, overUI));
    }

    void Lift(in Touch finger) {
        int lifted = first;
        double now = Devices.TimeOf(lifted);
        bool isTap = mayTap && finger.Phase == TouchPhase.Ended && now - pressTime < Gestures.LongPressSeconds;
        bool isLong = mayPressLong && finger.Phase == TouchPhase.Ended && !isTap;               // all of it lay within one frame
        EndDrag(finger.Position);
        first = -1;
        if (isLong) Gestures.RaiseLongPressed(Gestures.One(lifted, finger.Position, default, overUI));
        if (!isTap) return;
        // The second one begins soon after the first, and near it.
        bool isSecond = pressTime - tapTime <= Gestures.DoubleTapSeconds && Vector2.Distance(pressedAt, tappedAt) <= Pointer.DragThreshold * 5;
        (tapTime, tappedAt) = (isSecond ? double.NegativeInfinity : now, finger.Position);
        Gestures.RaiseTapped(Gestures.One(lifted, finger.Position, finger.Position - firstAt, overUI) with { Taps = isSecond ? 2 : 1 });
    }

    void Pinch(in Touch one, in Touch other) {
        Vector2 before = secondAt - firstAt, now = other.Position - one.Position;
        Vector2 middle = (one.Position + other.Position) / 2, movement = middle - (firstAt + secondAt) / 2;
        bool hasMoved = one.Position != firstAt || other.Position != secondAt;
        (firstAt, secondAt) = (one.Position, other.Position);
        int finger = first;
        // The second finger moves up when the first lifts. Take has cleared its tap flags, so it
        // can drag from here but not tap.
        if (!one.IsDown) (first, firstAt) = (second, secondAt);
        if (!one.IsDown || !other.IsDown) (second, pressedAt) = (-1, firstAt);              // the one that is left may drag
        if (!one.IsDown && !other.IsDown) first = -1;
        if (!hasMoved) return;
        Gestures.RaisePinched(new() {
            Finger = finger, Position = middle, First = one.Position, Second = other.Position, Movement = movement, OverUI = overUI,
            Pinch = now.Length() - before.Length(), Turn = Angle(before, now)
        });
    }

    /// <summary>
    /// The flag is cleared before the event, so a listener that switches gestures off doesn't end
    /// the drag twice. RaiseDragEnded doesn't ask Enabled, so the end is told even then.
    /// </summary>
    void EndDrag(Vector2 at) {
        if (!isDragging) return;
        isDragging = false;
        Gestures.RaiseDragEnded(Gestures.One(first, at, at - firstAt, overUI));
    }

    /// <summary>
    /// Cross and dot product give a signed angle up to 180: from (1, 0) to (0, 1) they are 1 and 0,
    /// which makes 90.
    /// </summary>
    static float Angle(Vector2 from, Vector2 to) => MathF.Atan2(from.X * to.Y - from.Y * to.X, Vector2.Dot(from, to)) * 180 / MathF.PI;

    // A finger that is gone without a word was taken away.
    static Touch Find(List<Touch> fingers, int finger, Vector2 lastAt) {
        // A missing finger comes back as cancelled at its last place, so Lift makes neither a tap
        // nor a long press of it.
        foreach (var one in fingers) if (one.Finger == finger) return one;
        return new(finger, lastAt, default, TouchPhase.Cancelled);
    }
}
