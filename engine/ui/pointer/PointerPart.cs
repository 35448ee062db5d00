/*
 * Follows each pointer from frame to frame and turns its position and button bits into enter,
 * exit, press, drag, click and wheel events. Run gathers the states and finds or makes a Tracked
 * record for each id; Handle then looks up what lies under the pointer, updates the hover and goes
 * through the three buttons. PointerRay supplies the hits, and PointerSending picks the takers and
 * calls them. The records keep what has to outlast a frame, such as the entered objects and a
 * running press. A pointer that is no longer reported is released as cancelled and its record
 * reused.
 */
using Engine.Graphics;
using Engine.Inputs;
using Engine.Scenes;

namespace Engine.UI;

/// <summary>Turns what the devices say into pointer events, in their exact order.</summary>
static class PointerPart {
    sealed class Tracked {
        public int Id;
        public bool IsSeen;
        /// <summary>
        /// The index is the bit number of the button in a PointerState. The first one also serves
        /// for hover and wheel.
        /// </summary>
        public readonly PointerEvent[] Events = [new(), new() { Button = PointerButton.Right }, new() { Button = PointerButton.Middle }];
        /// <summary>
        /// Hover swaps the two lists, and leaves Spare empty for its next call.
        /// </summary>
        public List<SceneObject> Entered = [], Spare = [];              // from the hit up to the root
        public readonly List<PointerHit> Hits = [];
    }

    static readonly List<PointerState> states = [];
    static readonly List<Tracked> pointers = [];
    static readonly Stack<Tracked> unused = new();
    /// <summary>
    /// Look points this at the list of the pointer it handles, so it shows the last one looked up
    /// and changes with it.
    /// </summary>
    static List<PointerHit> hits = [];

    /// <summary>Where the pointers come from.</summary>
    public static PointerSource? Source { get; set; }

    /// <summary>Finds the nearest collider on a ray; set by the part that has them.</summary>
    public static Func<Ray, SceneObject?>? ColliderOn { get; set; }

    /// <summary>Whether a developer panel lies at a point of the screen.</summary>
    public static Func<Vector2, bool>? PanelAt { get; set; }

    public static IReadOnlyList<PointerHit> Hits => hits;

    public static void Run() {
        states.Clear();
        Source.Each(states, static (one, into) => one(into));
        GuiPasses.Take(states);
        foreach (var pointer in pointers) pointer.IsSeen = false;
        for (int i = 0; i < states.Count; i++) {
            var state = states[i];
            var pointer = Find(state);
            pointer.IsSeen = true;
            // An exception costs only this pointer the rest of its frame; the others are still
            // handled.
            try { Handle(pointer, state); } catch (Exception e) { Log.Exception(e); }
            Devices.Now = Devices.KnownUntil;
        }
        // Backwards, because Drop removes the pointer from this list.
        for (int i = pointers.Count - 1; i >= 0; i--) if (!pointers[i].IsSeen) Drop(pointers[i]);
    }

    /// <summary>
    /// Without an id all pointers count. Colliders don't, because Look returns them without adding
    /// them to the hits.
    /// </summary>
    public static bool IsOverUI(string[] exceptTags, int? pointerId = null) {
        foreach (var pointer in pointers) {
            if (pointerId != null && pointer.Id != pointerId) continue;
            if (PanelAt.Ask(pointer.Events[0].Position, false)) return true;
            // Also what a click has ended in this frame: it was no click on the world.
            foreach (var hit in pointer.Hits) if (hit.Target is { } target && !exceptTags.Contains(target.Tag)) return true;
        }
        return false;
    }

    /// <summary>The pointers that are over an object or something below it, one bit each.</summary>
    public static int Over(SceneObject target) {
        int over = 0;
        // Ids that are 32 apart, such as 0 and 32, share a bit.
        foreach (var pointer in pointers) if (pointer.Entered.Contains(target)) over |= pointer.Events[0].Bit;
        return over;
    }

    /// <summary>Tells a trigger of each pointer that is over its object.</summary>
    public static void Tell(PointerTrigger trigger, PointerEventKind kind) {
        // Listeners run inside this loop; by index it goes on where foreach would throw if the
        // list changed.
        for (int i = 0; i < pointers.Count; i++) if (pointers[i].Entered.Contains(trigger.SceneObject)) trigger.Raise(kind, pointers[i].Events[0]);
    }

    public static void Forget() {
        pointers.Clear();
        unused.Clear();
        hits = [];
        (Source, ColliderOn, PanelAt) = (null, null, null);
    }

    static Tracked Find(in PointerState state) {
        foreach (var known in pointers) if (known.Id == state.Id) return known;
        var pointer = unused.Count > 0 ? unused.Pop() : new();
        pointer.Id = state.Id;
        // A reused record still has its old position; with the new one the first movement is zero
        // and not a jump.
        foreach (var e in pointer.Events) (e.PointerId, e.Position, e.Movement) = (state.Id, state.Position, default);
        pointers.Add(pointer);
        return pointer;
    }

    static void Handle(Tracked pointer, in PointerState state) {
        var first = pointer.Events[0];
        // Has to be taken before the loop below overwrites the old position.
        var movement = state.Position - first.Position;
        var hit = Look(pointer, state.Position);
        foreach (var e in pointer.Events) (e.Position, e.Movement, e.Wheel, e.Hit) = (state.Position, movement, state.Wheel, hit);

        Hover(pointer, hit.Target);
        for (int b = 0; b < 3; b++) {
            var e = pointer.Events[b];
            // Held = 5 gives true for b = 0 and b = 2: left and middle.
            bool held = (state.Held >> b & 1) != 0, pressed = (state.Pressed >> b & 1) != 0, released = (state.Released >> b & 1) != 0;
            // Set before the progress event, so its listeners already measure the distance from
            // the new press.
            if (pressed) (e.PressPosition, e.IgnoresThreshold) = (e.Position, false);
            // While a press or release is handled, the time is that of the device, if it gave one.
            Devices.Now = (pressed || released ? state.At : null) ?? Devices.KnownUntil;
            Pointer.RaiseProgress(new(e, held, pressed, released));
            if (pressed) Press(e);
            if (held || released && !state.IsCancelled) Drag(e);                // also the way that it went in the frame of its release
            if (released) Release(e, state.IsCancelled);
        }
        if (state.Wheel != default && PointerSending.FindUp(hit.Target, PointerEventKind.Wheel, first) is { } taker)
            PointerSending.Send(taker, PointerEventKind.Wheel, first);
        // Run then drops it in this same frame, after its release has been handled.
        if (state.IsLeaving) pointer.IsSeen = false;
    }

    static PointerHit Look(Tracked pointer, Vector2 position) {
        pointer.Hits.Clear();
        hits = pointer.Hits;
        if (PanelAt.Ask(position, false)) return default;
        PointerRay.Cast(position, pointer.Hits);
        // What is found here goes to the front and so becomes the hit.
        if (Pointer.FingerSize > 0 && FingerReach.Find(position, pointer.Hits) is { } near) pointer.Hits.Insert(0, near);
        if (pointer.Hits.Count > 0) return pointer.Hits[0];
        return ColliderOn != null && Camera.Main is { } camera ? new(ColliderOn(camera.ScreenRay(position)), null) : default;
    }

    // Exit and enter go to every object from the hit up to the root, so a list cell stays entered while the pointer is on a button in it.
    static void Hover(Tracked pointer, SceneObject? target) {
        var e = pointer.Events[0];
        // Entered is replaced before any event goes out, so handlers that ask Over get the new
        // state. From button A to button B in one cell, before is [A, cell, root] and now is [B,
        // cell, root]: only A gets an exit and only B an enter.
        var (now, before) = (pointer.Spare, pointer.Entered);
        for (var at = target.Alive() ? target.Transform : null; at != null; at = at.Parent) now.Add(at.SceneObject);
        (pointer.Entered, pointer.Spare) = (now, before);
        foreach (var o in before) if (!now.Contains(o)) PointerSending.Send(o, PointerEventKind.Exit, e);
        // Between the two loops: an exit handler still reads the old innermost object, an enter
        // handler the new one.
        foreach (var other in pointer.Events) other.Entered = target;
        for (int i = 0; i < now.Count; i++) if (!before.Contains(now[i])) PointerSending.Send(now[i], PointerEventKind.Enter, e);
        before.Clear();
    }

    static void Press(PointerEvent e) {
        // Movement is cleared because the way to the press is no drag; Drag returns at once in
        // this frame.
        var target = e.Hit.Target;
        (e.Movement, e.RawPressed, e.PressCamera) = (default, target, e.Hit.Canvas?.Root.RayCamera);
        (e.CanClick, e.IsDragging, e.Pressed, e.DragTarget) = (true, false, null, null);
        Pointer.Selected = Selectable.Above(target);
        var taker = PointerSending.FindUp(target, PointerEventKind.Down, e);
        // If nobody takes the press, the object that would take the click counts as pressed, so
        // Release can compare with it.
        e.Pressed = taker ?? PointerSending.FindUp(target, PointerEventKind.Click, e);
        PointerSending.Send(taker, PointerEventKind.Down, e);
        // Looked up only after the press was sent, as its handlers may have changed the tree.
        e.DragTarget = PointerSending.FindUp(target, PointerEventKind.PotentialDrag, e);
        PointerSending.Send(e.DragTarget, PointerEventKind.PotentialDrag, e);
    }

    static void Drag(PointerEvent e) {
        // The drag target may have ended since the press, or a progress listener may have replaced
        // it.
        if (e.Movement == default || !e.DragTarget.Alive()) return;
        if (!e.IsDragging) {
            // With a threshold of 10, a way of (6, 8) is just enough: 36 + 64 = 100.
            if (!Pointer.PassedThreshold(e)) return;
            // Only now the direction is known: a column leaves a drag to the side to the row around it.
            if (!PointerSending.Handles(e.DragTarget, PointerEventKind.BeginDrag, e))
                e.DragTarget = PointerSending.FindUp(e.DragTarget, PointerEventKind.BeginDrag, e) ?? e.DragTarget;
            e.IsDragging = true;
            PointerSending.Send(e.DragTarget, PointerEventKind.BeginDrag, e);
        }
        // A drag of something else takes the press away, and with it the click. If the pressed
        // object itself is dragged, it can still be clicked. Checked at every movement, since the
        // drag target may change on the way.
        if (e.Pressed != e.DragTarget && e.Pressed != null) {
            PointerSending.Send(e.Pressed, PointerEventKind.Up, e);
            (e.Pressed, e.RawPressed, e.CanClick) = (null, null, false);
        }
        PointerSending.Send(e.DragTarget, PointerEventKind.Drag, e);
    }

    static void Release(PointerEvent e, bool isCancelled) {
        // Kept here, because a handler of the release may write to the event.
        var pressed = e.Pressed;
        PointerSending.Send(pressed, PointerEventKind.Up, e);
        // The click needs the same taker at both ends: pressed on a button's label and released on
        // its icon, both searches arrive at the button. Where an inner object took the press but
        // only an outer one takes clicks, they differ and nothing is clicked.
        if (e.CanClick && !isCancelled && pressed.Alive() && PointerSending.FindUp(e.Hit.Target, PointerEventKind.Click, e) == pressed)
            PointerSending.Send(pressed, PointerEventKind.Click, e);
        if (e.IsDragging) PointerSending.Send(e.DragTarget, PointerEventKind.EndDrag, e);
        (e.CanClick, e.IsDragging, e.Pressed, e.RawPressed, e.DragTarget) = (false, false, null, null, null);
    }

    // A finger is off, or the device is gone.
    static void Drop(Tracked pointer) {
        // Ends what is still going on, so that a pressed object gets its release and a dragged one
        // its end, but no click.
        foreach (var e in pointer.Events) if (e.Pressed != null || e.DragTarget != null) Release(e, isCancelled: true);
        Hover(pointer, null);
        // The unused record should not hold on to objects and cameras.
        foreach (var e in pointer.Events) (e.Hit, e.PressCamera) = (default, null);
        pointer.Hits.Clear();
        pointers.Remove(pointer);
        unused.Push(pointer);
    }
}
