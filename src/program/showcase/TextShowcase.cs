using Engine;
using Engine.Assets;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Showcase;

/// <summary>Letters of one atlas in all sizes and looks, beside a long page that moves by itself, with the wheel, or with a finger.</summary>
public sealed partial class TextShowcase : Component, IPointerWheel, IPointerDrag {
    const float PageSpeed = 24, WheelStep = 72;         // units a second, and for a step
    const float RestSeconds = 3;                        // at both ends of the page, and after the wheel
    const float LettersASecond = 14;

    [Stored] public TextAsset? Tale;
    [Stored] public Label? Page, Typed, Links, Answer;

    float place, way, rest = RestSeconds;
    int direction = 1;

    protected override void OnStart() {
        Page!.Text = Tale!.Text;
        float height = Page.Measure(Page.Text, Page.Rect.Size.X).Y;
        Page.Rect.Size = Page.Rect.Size with { Y = height };
        way = height - ((UIRect)Page.Transform.Parent!).Size.Y;
        Links!.LinkClicked.Add(click => Answer!.Text = $"<b>{click.Text}</b> leads to “{click.Link}”. 你点了“{click.Text}”。");
    }

    protected override void OnUpdate() {
        if ((rest -= Time.Delta) < 0) Move(direction * PageSpeed * Time.Delta);
        Typed!.VisibleCharacters = (int)(Time.SinceSceneLoad * LettersASecond) % (Typed.CharacterCount + 40);
    }

    public void OnPointerWheel(PointerEvent e) {
        Move(-e.Wheel.Y * WheelStep);
        rest = RestSeconds;
    }

    public void OnDrag(PointerEvent e) {
        Move(e.Movement.Y / Page!.Canvas!.Scale / Page.Rect.Parent!.Parent!.LocalScale.Y);
        rest = RestSeconds;
    }

    void Move(float by) {
        place = Calc.Clamp(place + by, 0, way);
        if (place == 0 || place == way) (direction, rest) = (place == 0 ? 1 : -1, RestSeconds);
        Page!.Rect.AnchoredPosition = new(0, place);
    }
}
