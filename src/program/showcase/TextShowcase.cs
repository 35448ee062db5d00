using Engine;
using Engine.Assets;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Showcase;

/// <summary>Letters of one atlas in all sizes and looks, beside a long page that moves by itself.</summary>
public sealed partial class TextShowcase : Component {
    const float PageSpeed = 24, RestSeconds = 3;        // units a second; at both ends of the page
    const float LettersASecond = 14;

    [Stored] public TextAsset? Tale;
    [Stored] public Label? Page, Typed, Links, Answer;

    protected override void OnStart() {
        Page!.Text = Tale!.Text;
        Page.Rect.Size = Page.Rect.Size with { Y = Page.Measure(Page.Text, Page.Rect.Size.X).Y };
        Links!.LinkClicked.Add(click => Answer!.Text = $"<b>{click.Text}</b> leads to “{click.Link}”. 你点了“{click.Text}”。");
    }

    protected override void OnUpdate() {
        float seconds = (float)Time.SinceSceneLoad;
        float way = Math.Max(0, Page!.Rect.Size.Y - ((UIRect)Page.Transform.Parent!).Size.Y), travel = way / PageSpeed, round = seconds % (travel + 2 * RestSeconds);
        Page.Rect.AnchoredPosition = new(0, Calc.Clamp((round - RestSeconds) * PageSpeed, 0, way));
        Typed!.VisibleCharacters = (int)(seconds * LettersASecond) % (Typed.CharacterCount + 40);
    }
}
