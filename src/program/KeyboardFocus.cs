using System.Numerics;
using Client.Showcase;
using Engine.Assets;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client;

/// <summary>Lets keys use the controls below: Tab and the arrows up and down go from one to the next, the others change it, Space and Enter press it.</summary>
public sealed class KeyboardFocus : Component {
    const float SliderStep = 0.05f, FrameGap = 6;

    readonly List<Selectable> controls = [];
    readonly PointerEvent press = new();
    Image frame = null!;
    bool isByKeys;                                      // whoever uses the mouse needs no frame

    protected override void OnCreated() {
        frame = new SceneObject("Focus", Transform).Add<Image>();
        (frame.Sprite, frame.Kind, frame.Colour, frame.PointerTarget) = (Asset.BuiltIn<Sprite>("UI/Frame"), ImageKind.Sliced, Pieces.Accent, false);
        frame.Enabled = false;
    }

    protected override void OnUpdate() {
        var before = Pointer.Selected;
        var strokes = TextInput.Strokes;
        for (int i = 0; i < strokes.Count; i++) Take(strokes[i].Key);
        if (Pointer.Selected != before) isByKeys = strokes.Count > 0;
    }

    protected override void OnLateUpdate() {
        var control = Pointer.Selected?.Get<Selectable>();
        frame.Enabled = isByKeys && control != null && control.SceneObject.GetAbove<KeyboardFocus>() == this;
        if (!frame.Enabled || control!.Transform is not UIRect rect) return;
        var own = (UIRect)Transform;
        var area = rect.Area;
        Vector3 low = own.ToLocal(rect.ToWorld(new(area.X, area.Y, 0))), high = own.ToLocal(rect.ToWorld(new(area.XMax, area.YMax, 0)));
        frame.Rect.LocalPosition = (low + high) / 2;
        frame.Rect.Size = new Vector2(high.X - low.X, high.Y - low.Y) + new Vector2(2 * FrameGap);
    }

    void Take(Key key) {
        var control = Pointer.Selected?.Get<Selectable>();
        bool isWriting = control is InputField;
        switch (key) {
            case Key.Tab: Step(Input.IsDown(Key.Shift) ? -1 : 1); break;
            case Key.Down when !isWriting: Step(1); break;
            case Key.Up when !isWriting: Step(-1); break;
            case Key.Left or Key.Right when control is { CanInteract: true }:
                int way = key == Key.Left ? -1 : 1;
                if (control is Slider slider) slider.Value += way * SliderStep;
                else if (control is DropDown down) down.Value += way;
                break;
            case Key.Space or Key.Enter when control is { CanInteract: true } && !isWriting:
                press.Position = new(-1);
                Pointer.Send(control.SceneObject, PointerEventKind.Click, press);
                break;
        }
    }

    void Step(int way) {
        SceneObject.GetAllBelow(false, controls);
        controls.RemoveAll(static c => !c.CanInteract || c is ScrollBar);
        if (controls.Count == 0) return;
        int at = Pointer.Selected is { } selected ? controls.FindIndex(c => c.SceneObject == selected) : way > 0 ? -1 : 0;
        Pointer.Selected = controls[((at + way) % controls.Count + controls.Count) % controls.Count].SceneObject;
    }
}
