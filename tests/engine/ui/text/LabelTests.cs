/*
 * Checks what a Label draws, how large it is and which clicks it takes, mostly by reading the
 * vertices of its Mesh, four for each drawn character. Add puts a label in the middle of the
 * canvas, and its mesh counts from the middle of the rectangle. A changed property shows in Mesh
 * at the next read, without a frame; fitted sizes and clicks are looked at after App.RunFrames.
 * One test fills a separate UIMesh through TextBlock, which counts from the upper left instead.
 */
using System.Numerics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Engine.Tests;

public sealed class LabelTests : EngineTest {
    readonly Canvas canvas;

    public LabelTests() => canvas = new SceneObject("canvas").Add<Canvas>();

    Label Add(string text, float width = 400, float height = 100) {
        var label = new SceneObject("label", canvas.Transform).Add<Label>();
        label.Rect.Size = new(width, height);
        label.Text = text;
        return label;
    }

    [Fact]
    public void Letters_lie_within_the_rectangle() {
        var label = Add("登录 <b>OK</b>", 200, 60);
        label.FontSize = 40;
        App.RunFrames(1);
        // Tags do not count as characters, but the space does: two Chinese ones, the space, O and
        // K.
        Assert.Equal(5, label.CharacterCount);
        Assert.Equal(4 * 4, label.Mesh.Vertices.Count);                     // the space has no ink
        var extent = label.Measure(label.Text);
        foreach (var align in new[] { TextAlign.Left | TextAlign.Top, TextAlign.Right | TextAlign.Bottom, TextAlign.Centre | TextAlign.Middle }) {
            label.Align = align;
            float margin = 5;                                               // the field around the ink
            float left = label.Mesh.Vertices.Min(static v => v.Position.X) + margin, right = label.Mesh.Vertices.Max(static v => v.Position.X) - margin;
            // The rectangle reaches from -100 to 100. The left edge of the ink lies between -100,
            // aligned left, and 100 less the width of the text, aligned right; the few extra
            // pixels allow for space beside the ink.
            Assert.InRange(left, -101, 100 - extent.X + 4);
            Assert.InRange(right, -100 + extent.X - 4, 101);
            if ((align & TextAlign.Centre) != 0) Assert.Equal(0, (left + right) / 2, 2f);
            Assert.InRange(label.Mesh.Vertices.Max(static v => v.Position.Y) - margin, 0, 30);
            Assert.InRange(label.Mesh.Vertices.Min(static v => v.Position.Y) + margin, -30, 0);
        }
        // Hiding letters shortens the mesh but not the count, so a text can be revealed step by
        // step up to CharacterCount.
        label.VisibleCharacters = 2;
        Assert.Equal(2 * 4, label.Mesh.Vertices.Count);
        Assert.Equal(5, label.CharacterCount);
    }

    [Fact]
    public void Its_height_follows_from_its_width() {
        var label = Add("one two three four five six seven", 100);
        var fitter = label.SceneObject.Add<SizeFitter>();
        fitter.Height = FitMode.Preferred;
        App.RunFrames(1);
        float three = label.Rect.Size.Y;
        // The height of 10 is only a wrong value for the fitter to replace. At 1000 wide the text
        // fits on one line, as high as a single "x".
        label.Rect.Size = new(1000, 10);
        App.RunFrames(1);
        Assert.Equal(label.Measure("x").Y, label.Rect.Size.Y, 0.01f);
        // At 100 wide the words took at least three lines; 2.9 leaves room for rounding.
        Assert.True(three >= 2.9f * label.Rect.Size.Y);
    }

    [Fact]
    public void Colours_come_from_tags_gradient_and_label() {
        var label = Add("a<color=#FF000080>b</color>");
        label.Colour = new(1, 1, 0, 0.5f);
        // Vertex 4 begins the second letter. The alpha of the tag multiplies that of the label:
        // 0x80 is about a half, and half of 128 is 64.
        Assert.Equal((new Colour32(255, 255, 0, 128), new Colour32(255, 0, 0, 64)), (label.Mesh.Vertices[0].Colour, label.Mesh.Vertices[4].Colour));
        label.IgnoresColourTags = true;
        label.UsesGradient = true;
        label.Gradient = new() { TopLeft = Colour.White, TopRight = Colour.White, BottomLeft = Colour.Black, BottomRight = Colour.Black };
        // The corners of a letter run bottom, top, top, bottom, so black below and white above
        // give this order. The ignored tag would leave red at 255 and has no say here.
        Assert.Equal([0, 255, 255, 0], label.Mesh.Vertices.Skip(4).Select(static v => (int)v.Colour.R));
    }

    [Fact]
    public void A_label_fills_itself_again_when_the_atlas_begins_anew() {
        var font = new Font(FontSource.ReadBuiltIn("fonts/default.ttf"), atlasWidth: 256, atlasHeight: 200);
        Label first = Add("春眠不觉晓处处"), second = Add("");
        (first.Font, second.Font) = (font, font);
        App.RunFrames(2);
        // Ten characters that the first label does not have press on the small atlas. The first
        // label is not touched by the test, so it has to refresh itself.
        second.Text = "花落知多少夜来风雨声";
        App.RunFrames(2);
        second.Text = "";
        App.RunFrames(2);
        var glyph = font.Find('春')!;
        // The quad begins 5 pixels left of the ink, and texture coordinates are pixels divided by
        // the width of 256. A label that still pointed to the old place would miss this.
        Assert.Equal((glyph.Area.X - 5) / 256f, first.Mesh.Vertices[0].UV0.X, 0.0001f);
    }

    [Fact]
    public void A_text_fills_any_other_mesh_from_the_upper_left() {
        var label = Add("");
        label.FontSize = 40;
        var block = new TextBlock { Size = 40, Align = TextAlign.Right | TextAlign.Bottom };
        var mesh = new UIMesh();
        Assert.Equal(label.Measure("登 录"), Fill("登 录"));
        // Unlike in a label, the space gets a quad here as well: three characters, twelve
        // vertices.
        Assert.Equal(3 * 4, mesh.Vertices.Count);                           // one quad a character
        // The box runs from 0 to 200 to the right and from 0 to -200 downwards. Aligned right and
        // bottom, the quads end near (200, -200), with the field around the ink reaching a little
        // beyond.
        Assert.InRange(mesh.Vertices.Max(static v => v.Position.X), 190, 206);
        Assert.InRange(mesh.Vertices.Min(static v => v.Position.Y), -206, -180);

        Vector2 Fill(string text) {
            var extent = block.Layout(text, 200, 200);
            block.Fill(mesh);
            return extent;
        }
    }

    /// <summary>
    /// Lies behind the label as its parent and counts the clicks that the label lets through.
    /// </summary>
    sealed class Door : Component, IPointerClick {
        public int Clicks;
        public void OnPointerClick(PointerEvent e) => Clicks++;
    }

    [Fact]
    public void Only_links_with_listeners_take_clicks() {
        var door = new SceneObject("door", canvas.Transform).Add<Image>().SceneObject.Add<Door>();
        var label = Add("go <link=\"http://a.b/?c=1\">to <b>the</b> pier</link> now");
        label.Transform.SetParent(door.Transform, false);
        // The label is 400 by 100 around the middle of the screen: left is its left edge, and y
        // lies 12 below its top, within the first line. The link is met at the end of its first
        // word.
        float left = Screen.Width / 2f - 200, y = Screen.Height / 2f + 50 - 12, link = left + label.Measure("go to").X;
        Click(link, y, 1);
        Assert.Equal(1, door.Clicks);
        var links = new List<LinkClick>();
        label.LinkClicked.Add(links.Add);
        // Button 2 arrives as the right one. This click stays with the label, while the next one,
        // beside the link, goes through to the door and makes its count 2.
        Click(link, y, 2);
        Click(left + 5, y, 1);                          // beside it
        var click = Assert.Single(links);
        Assert.Equal(("http://a.b/?c=1", "to the pier", PointerButton.Right, link), (click.Link, click.Text, click.Button, click.X));
        Assert.Equal(2, door.Clicks);
    }

    /// <summary>
    /// Press and release need a frame each. The button is a mask, so 1 and 2 are different buttons.
    /// </summary>
    static void Click(float x, float y, int button) {
        PointerPart.Source = into => into.Add(new(0, new(x, y), Held: button, Pressed: button));
        App.RunFrames(1);
        PointerPart.Source = into => into.Add(new(0, new(x, y), Released: button));
        App.RunFrames(1);
    }
}
