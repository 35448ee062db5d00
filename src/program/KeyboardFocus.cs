using System.Numerics;
using Client.Showcase;
using Engine.Assets;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client;

/// <summary>
/// Lets keys use the controls below: Tab goes from one to the next, arrows to the nearest one on that side, Space and Enter press it.
/// Sliders and drop-downs take left and right for themselves, and drop-downs go on to the next text when they are pressed.
/// </summary>
public sealed class KeyboardFocus : Component {
    const float SliderStep = 0.05f, FrameGap = 6;

    static readonly List<KeyboardFocus> all = [];       // the one that came last has the keys

    readonly List<Selectable> controls = [];
    readonly PointerEvent press = new();
    Image frame = null!;
    bool isByKeys;                                      // whoever uses the mouse needs no frame

    protected override void OnCreated() {
        frame = new SceneObject("Focus", Transform).Add<Image>();
        (frame.Sprite, frame.Kind, frame.Colour, frame.PointerTarget) = (Asset.BuiltIn<Sprite>("UI/Frame"), ImageKind.Sliced, Pieces.Accent, false);
        frame.SceneObject.Add<LayoutElement>().IgnoreLayout = true;
        frame.Enabled = false;
    }

    protected override void OnEnabled() => all.Add(this);

    protected override void OnDisabled() => all.Remove(this);

    protected override void OnUpdate() {
        if (all[^1] != this) return;
        if (Input.WentDown(Key.MouseLeft)) isByKeys = false;
        var before = Pointer.Selected;
        var strokes = TextInput.Strokes;
        for (int i = 0; i < strokes.Count; i++) Take(strokes[i]);
        isByKeys |= Pointer.Selected != before;
    }

    protected override void OnLateUpdate() {
        var control = Selected;
        frame.Enabled = isByKeys && control is not (null or InputField);               // text fields show it themselves
        if (!frame.Enabled) return;
        var area = AreaOf(control!);
        frame.Rect.LocalPosition = new(area.Centre, 0);
        frame.Rect.Size = area.Size + new Vector2(2 * FrameGap);
    }

    void Take(Stroke stroke) {
        var control = Selected;
        bool isWriting = control is InputField || TextInput.IsOn;         // also into a window of developers
        switch (stroke.Key) {
            case Key.Tab: Step(stroke.Shift ? -1 : 1); break;
            case Key.Down or Key.Up when !isWriting: Go(new(0, stroke.Key == Key.Up ? 1 : -1)); break;
            case Key.Left or Key.Right when !isWriting:
                int way = stroke.Key == Key.Left ? -1 : 1;
                if (control is Slider { CanInteract: true } slider) slider.Value += way * SliderStep;
                else if (control is DropDown { CanInteract: true } down) down.Value += way;
                else Go(new(way, 0));
                break;
            case Key.Space or Key.Enter when control is DropDown { CanInteract: true } down:
                down.Value = (down.Value + 1) % Math.Max(1, down.Options.Count);
                break;
            case Key.Space or Key.Enter when control is { CanInteract: true } && !isWriting:
                press.Position = new(-1);
                Pointer.Send(control.SceneObject, PointerEventKind.Click, press);
                break;
        }
    }

    Selectable? Selected => Pointer.Selected is { } o && o.GetAbove<KeyboardFocus>() == this ? o.Get<Selectable>() : null;

    void Collect() {
        SceneObject.GetAllBelow(false, controls);
        // The open list of a drop-down has a canvas of its own.
        var page = SceneObject.GetAbove<Canvas>();
        controls.RemoveAll(c => !c.CanInteract || c is ScrollBar || c.SceneObject.GetAbove<Canvas>() != page);
    }

    void Step(int way) {
        Collect();
        if (controls.Count == 0) return;
        int at = Selected is { } selected ? controls.IndexOf(selected) : way > 0 ? -1 : 0;
        Choose(controls[((at + way) % controls.Count + controls.Count) % controls.Count]);
    }

    void Go(Vector2 direction) {
        if (Selected is not { } from) { Step(1); return; }
        Collect();
        Selectable? nearest = null;
        float least = float.MaxValue;
        var start = AreaOf(from);
        foreach (var control in controls) {
            var area = AreaOf(control);
            // The gap between the two, and how far one stands beside the other.
            var gap = Vector2.Max(Vector2.Abs(area.Centre - start.Centre) - (area.Size + start.Size) / 2, default);
            float ahead = Vector2.Dot(area.Centre - start.Centre, direction), along = Vector2.Dot(gap, Vector2.Abs(direction)), beside = gap.X + gap.Y - along;
            float way = along + beside * 4 + Vector2.Distance(area.Centre, start.Centre) * 0.01f;
            if (control == from || ahead <= 0 || along <= 0 || way >= least) continue;
            (nearest, least) = (control, way);
        }
        if (nearest != null) Choose(nearest);
    }

    // In a list it comes into view.
    void Choose(Selectable control) {
        Pointer.Selected = control.SceneObject;
        if (control.SceneObject.GetAbove<ScrollView>() is not { Content: { } content, Viewport: { } view } scroll) return;
        Rect seen = AreaOf(view), area = AreaOf(control);
        float hidden = content.Size.Y - view.Size.Y, way = Math.Max(0, seen.Y - area.Y) - Math.Max(0, area.YMax - seen.YMax);
        if (hidden > 0 && way != 0) scroll.Position = scroll.Position with { Y = scroll.Position.Y - way / hidden };
    }

    // In the space of this object.
    Rect AreaOf(Component of) {
        var rect = (UIRect)of.Transform;
        var area = rect.Area;
        Vector3 low = Transform.ToLocal(rect.ToWorld(new(area.X, area.Y, 0))), high = Transform.ToLocal(rect.ToWorld(new(area.XMax, area.YMax, 0)));
        return Rect.Between(low.X, low.Y, high.X, high.Y);
    }
}
