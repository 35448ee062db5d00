using Engine.Scenes;

namespace Engine.UI;

/// <summary>The mouse and the fingers, as the UI sees them.</summary>
public static class Pointer {
    static Listeners<Action<PointerProgress>> progress;
    static SceneObject? selected;

    /// <summary>Pixels that a press has to move before it is a drag.</summary>
    public static int DragThreshold { get; set; } = 10;

    /// <summary>
    /// Pixels that a fingertip needs, 9 mm of a usual phone; 0 where there is a mouse. Whatever can be tapped takes fingers on at least so much,
    /// however small it is drawn.
    /// </summary>
    public static float FingerSize => AppState.Device.IsPhone ? 0.13f * Math.Min(Screen.Width, Screen.Height) : 0;

    /// <summary>The object that has the keyboard.</summary>
    public static SceneObject? Selected {
        get => selected.Alive() ? selected : null;
        set {
            MainThread.Check();
            if (selected == value) return;
            var old = selected;
            selected = value;
            if (old.Alive()) Tell(old, false);
            if (value.Alive() && selected == value) Tell(value, true);
        }
    }

    /// <summary>
    /// In every frame, for each pointer and each of its buttons, before that button's press, release and drag are handled.
    /// Who changes the pressed object or the drag target here changes what follows. It bears hundreds of listeners that come and go.
    /// </summary>
    public static event Action<PointerProgress>? Progress {
        add { if (value != null) progress.Add(value); }
        remove => progress.Remove(value);
    }

    /// <summary>What the latest ray has met, front to back.</summary>
    public static IReadOnlyList<PointerHit> Hits => PointerPart.Hits;

    /// <summary>Whether any pointer is over something of the UI, GUI panels included; objects with one of the tags don't count.</summary>
    public static bool IsOverUI(params string[] exceptTags) => PointerPart.IsOverUI(exceptTags);

    /// <summary>Whether any pointer is over an object or something below it.</summary>
    public static bool IsOver(SceneObject target) => PointerPart.Over(target) != 0;

    /// <summary>Whether one pointer is over something of the UI.</summary>
    internal static bool IsOverUI(int pointerId) => PointerPart.IsOverUI([], pointerId);

    /// <summary>Whether a pointer has moved far enough since its press to drag something; always true for an event that ignores the threshold.</summary>
    public static bool PassedThreshold(PointerEvent e) => e.IgnoresThreshold || HasMoved(e);

    /// <summary>Whether a pointer is too far from where it was pressed for a tap, whatever it drags.</summary>
    public static bool HasMoved(PointerEvent e) => Vector2.DistanceSquared(e.Position, e.PressPosition) >= (float)DragThreshold * DragThreshold;

    /// <summary>Everything of the UI at a point of the screen, front to back. A window of the GUI, which hides what lies behind it, has no target.</summary>
    public static List<PointerHit> Cast(Vector2 screenPoint, List<PointerHit>? into = null) {
        into = SceneObject.Emptied(into);
        if (PointerPart.PanelAt.Ask(screenPoint, false)) into.Add(default);
        else PointerRay.Cast(screenPoint, into);
        return into;
    }

    /// <summary>Whether this object has an enabled component that handles such an event.</summary>
    public static bool Handles(SceneObject target, PointerEventKind kind, PointerEvent e) => PointerSending.Handles(target, kind, e);

    /// <summary>Gives an event to this object alone; false: nobody took it.</summary>
    public static bool Send(SceneObject target, PointerEventKind kind, PointerEvent e) => PointerSending.Send(target, kind, e);

    internal static void RaiseProgress(in PointerProgress now) {
        int count = progress.Begin();
        for (int i = 0; i < count; i++) progress.At(i).Tell(now);
        progress.End();
    }

    internal static void Forget() => (progress, selected, DragThreshold) = (default, null, 10);

    static void Tell(SceneObject o, bool isSelected) {
        var components = o.Components;
        for (int i = 0; i < components.Count; i++) if (components[i] is Selectable control) control.Select(isSelected);
    }
}
