/*
 * Runs small panels in an off-screen picture of 200 by 100, copies the screen after a chosen frame
 * and reads pixels back, to see that a panel which shrinks and a letter which is new are both
 * drawn whole.
 */
using System.Numerics;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Engine.Tests;

public sealed class GuiPictureTests() : EngineTest(new AppOptions { Mode = AppMode.OffScreen, Width = 200, Height = 100 }) {
    sealed class Panel : Component {
        public bool IsLong = true;
        protected override void OnGui() {
            Gui.Colour = new Colour(1, 0, 0);
            Gui.Picture(new(0, 0, 50, 50), Engine.Assets.Asset.BuiltIn<Texture>("White")!);
            if (IsLong) for (int i = 0; i < 5; i++) using (Gui.Scroll(ref offset, 100, 15)) Gui.Button("Some more to draw");
        }
        Vector2 offset;
    }

    [Fact]
    public void A_panel_that_shows_less_than_before_is_whole() {
        var panel = new SceneObject("panel").Add<Panel>();
        App.RunFrames(2);
        panel.IsLong = false;
        App.RunFrames(1);
        var picture = Texture2D.CopyOf(RenderTexture.Screen);
        // Gui counts y from the top and the texture from the bottom, so row 75 is 100 - 75 = 25
        // down, the middle of the red square.
        Assert.True(picture.GetPixel(25, 75) is { R: > 0.9f, G: < 0.1f });
    }

    sealed class Stroke : Component {
        protected override void OnGui() => Gui.Label(new Rect(0, 0, 200, 100), "一", new(GuiStyle.Label) { Align = Align.MiddleCentre, FontSize = 80 });
    }

    [Fact]
    public void New_letters_are_in_the_first_picture() {
        new SceneObject("panel").Add<Stroke>();
        int first = Time.Frame + 1;
        // Stops in the first frame that draws the label, so a letter that came one frame late
        // would be missed.
        Assert.True(App.RunUntil(() => Time.Frame == first));
        var picture = Texture2D.CopyOf(RenderTexture.Screen);
        Assert.Contains(Enumerable.Range(30, 40), y => picture.GetPixel(100, y).G > 0.5f);
    }
}
