using System.Numerics;
using Client.Audio;
using Engine;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client;

/// <summary>A control with this clicks and gives way a little when it is pressed, at once, and comes back softly.</summary>
public sealed class PressFeel : Component, IPointerPress {
    const float Squeeze = 0.02f, MostUnits = 5, SecondsBack = 0.1f;     // a long row gives way no more than a button

    Selectable? control;
    float size = 1;
    bool isHeld;

    protected override void OnCreated() => control = SceneObject.Get<Selectable>();

    public void OnPointerDown(PointerEvent e) {
        if (control is { CanInteract: false }) return;
        isHeld = true;
        Show(1 - Math.Min(Squeeze, MostUnits / Math.Max(1, ((UIRect)Transform).Size.X)));
        AudioManager.PostEvent2D("Play_Click");
    }

    public void OnPointerUp(PointerEvent e) => isHeld = false;

    protected override void OnUpdate() {
        if (!isHeld && size < 1) Show(Calc.Approach(size, 1, Squeeze * Time.RealDelta / SecondsBack));
    }

    protected override void OnDisabled() {
        isHeld = false;
        Show(1);
    }

    void Show(float size) {
        if (this.size == size) return;
        this.size = size;
        Transform.LocalScale = new Vector3(size);
    }
}
