using Engine.Inputs;
using Engine.Scenes;

namespace Engine.UI;

/// <summary>Lets every OnGui run: a measuring and an input pass for each thing that mouse and keyboard did, then a measuring and a drawing pass.</summary>
static class GuiPasses {
    static readonly List<GuiEvent> events = [];
    static List<GuiSpot> spots = [], next = [];
    static Vector2 mouse = new(-1);

    /// <summary>The one that the passes are about.</summary>
    public static GuiEvent Event;
    public static Vector2 Mouse => mouse;

    /// <summary>There is something to draw.</summary>
    public static bool HasWork => Component.Guis.Count > 0;

    /// <summary>Whether the last frame had a control or window there; pixels from the lower left.</summary>
    public static bool Covers(Vector2 point) => At(new(point.X, Screen.Height - point.Y)) != null;

    /// <summary>The foremost one.</summary>
    public static GuiSpot? At(Vector2 point) {
        for (int i = spots.Count - 1; i >= 0; i--) if (spots[i].Place.Contains(point)) return spots[i];
        return null;
    }

    public static void AddSpot(in GuiSpot spot) { if (spot.Place.Width > 0 && spot.Place.Height > 0) next.Add(spot); }

    /// <summary>Takes note of what the mouse does, before the UI gets it.</summary>
    public static void Take(List<PointerState> states) {
        foreach (var s in states) {
            if (s.Id > 1) continue;                     // the mouse, or the first finger
            var at = new Vector2(s.Position.X, Screen.Height - s.Position.Y);
            if (!HasWork) { mouse = at; continue; }
            if (at != mouse && Gui.IsHolding) events.Add(new(GuiEventKind.Move, at));
            mouse = at;
            for (int b = 0; b < 3; b++) {
                if ((s.Pressed >> b & 1) != 0) events.Add(new(GuiEventKind.Down, at, b));
                if ((s.Released >> b & 1) != 0) events.Add(new(GuiEventKind.Up, at, b));
            }
            if (s.Wheel != default) events.Add(new(GuiEventKind.Wheel, at, 0, s.Wheel));
        }
    }

    public static void Run() {
        if (!HasWork) { spots.Clear(); events.Clear(); return; }
        if (Gui.IsWriting) foreach (var stroke in TextInput.Strokes) events.Add(new(GuiEventKind.Key, mouse, Stroke: stroke));
        foreach (var e in events) {
            Event = e;
            Gui.BeginEvent(e);
            Component.RunGui(Gui.Run);
            Gui.EndEvent(e);
        }
        events.Clear();
        Event = default;
        next.Clear();
        GuiPainter.Clear();
        Gui.BeginEvent(default);
        Component.RunGui(Gui.Run);
        Gui.EndDrawing();
        (spots, next) = (next, spots);
        GlyphPainter.Deliver();
        GuiPainter.Draw();
    }

    public static void Forget() {
        events.Clear();
        spots.Clear();
        next.Clear();
        (mouse, Event) = (new(-1), default);
    }
}
