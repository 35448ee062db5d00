/*
 * Draws labels off screen and reads the pixels back, to check what a player would see. One test
 * demands that a new letter with its outline is there in the very next frame, even with many
 * others queued before it. The other compares two halves of the picture, in which equal labels
 * stand at different heights. Both copy the screen only after the frames have run, and their pixel
 * positions depend on the size of 200 by 100.
 */
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Engine.Tests;

public sealed class TextPictureTests() : EngineTest(new AppOptions { Mode = AppMode.OffScreen, Width = 200, Height = 100 }) {
    [Fact]
    public void New_letters_are_in_the_first_picture() {
        var label = new SceneObject("label", new SceneObject("canvas").Add<Canvas>().Transform).Add<Label>();
        label.Rect.Fill();
        label.FontSize = 80;
        label.Align = TextAlign.Centre | TextAlign.Middle;
        var font = Asset.BuiltIn<Font>("Fonts/Default")!;
        label.Material = font.Material.Copy();
        label.Material.SetColour("outline_color", new Colour(1, 0, 0));
        label.Material.SetFloat("outline_thickness", 0.6f);
        App.RunFrames(1);                               // the very first takes long
        // These are U+4E10 to U+4E73, so the letter looked for, U+4E00, isn't among them and still
        // has to be made.
        font.Add(string.Concat(Enumerable.Range(0x4E10, 100).Select(static code => (char)code)));       // these come before it
        label.Text = "一";                              // one stroke, in the middle
        // Waiting for exactly the next frame leaves no room for a letter that comes one frame
        // late.
        int first = Time.Frame + 1;
        Assert.True(App.RunUntil(() => Time.Frame == first));           // as players see it: what takes long may not come later
        var picture = Texture2D.CopyOf(RenderTexture.Screen);
        // The white letter has green in it and its red outline has none, so the first bright green
        // pixel is the edge of the stroke itself. The outline is then looked for 4 pixels away,
        // and empty ground 20 pixels away.
        int stroke = Enumerable.Range(0, 100).First(y => picture.GetPixel(100, y).G > 0.9f);
        Assert.InRange(stroke, 40, 55);
        Assert.True(picture.GetPixel(100, stroke - 4) is { R: > 0.9f, G: < 0.1f });
        Assert.True(picture.GetPixel(100, stroke - 20).R < 0.01f && picture.GetPixel(5, stroke).R < 0.01f);
    }

    [Fact]
    public void Equal_texts_look_equal_wherever_they_come_to_rest() {
        var canvas = new SceneObject("canvas").Add<Canvas>();
        Label Add(float x, float y) {
            var label = new SceneObject("label", canvas.Transform).Add<Label>();
            label.Text = "三 e 言";
            label.FontSize = 16;
            label.Align = TextAlign.Centre | TextAlign.Middle;
            label.Rect.Size = new(80, 60);
            label.Rect.AnchoredPosition = new(x, y);
            return label;
        }
        Add(-50, 0);
        var moving = Add(50, 9);
        App.RunFrames(1);
        // The label comes from another height and rests between two pixels. Its picture may be
        // rounded to either of them, so a shift of 0 or 1 passes, but a blurred one does not.
        moving.Rect.AnchoredPosition = new(50, 0.4f);
        App.RunFrames(2);
        var picture = Texture2D.CopyOf(RenderTexture.Screen);
        bool IsSame(int up) {
            // The labels stand 100 pixels apart, so x and x + 100 are the same spot in both. The
            // rows from 20 to 79 are the 60 that the left label covers.
            for (int y = 20; y < 80; y++)
                for (int x = 0; x < 100; x++)
                    if (MathF.Abs(picture.GetPixel(x, y).R - picture.GetPixel(x + 100, y + up).R) > 0.02f) return false;
            return true;
        }
        Assert.True(IsSame(0) || IsSame(1));
    }
}
