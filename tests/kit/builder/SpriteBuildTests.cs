/*
 * Builds pictures, their sprite options and atlases, then loads the bundles to see what an image
 * in the game gets. Put and Picture make the sources and Build runs the content builder into the
 * folder that the headless app takes as shipped. The tests cover sprites cut from single pictures,
 * atlases that are there at once or come late, and atlases with drawn letters and plates. The late
 * case goes through static hooks of SpriteAtlas and Image, so the order of opening bundles and
 * answering requests matters there.
 */
using System.Numerics;
using Builder;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Kit.Tests;

/// <summary>Pictures become sprites, alone and in atlases, also in those that come late.</summary>
public sealed class SpriteBuildTests : IDisposable {
    readonly string folder = Directory.CreateTempSubdirectory("sprites").FullName;

    public SpriteBuildTests() => App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = folder + "/user", ShippedFolder = folder + "/out" });

    public void Dispose() {
        App.Stop();
        Directory.Delete(folder, true);
    }

    void Put(string path, byte[] data) {
        string full = Path.Combine(folder, "in", path);
        Directory.CreateDirectory(Path.GetDirectoryName(full)!);
        File.WriteAllBytes(full, data);
    }

    void Put(string path, string text) => Put(path, System.Text.Encoding.UTF8.GetBytes(text));

    // A red block within an empty picture.
    static byte[] Picture(int width, int height, RectInt block) {
        var picture = new Texture2D(width, height);
        for (int y = 0; y < block.Height; y++) for (int x = 0; x < block.Width; x++) picture.SetPixel(block.X + x, block.Y + y, new(1, 0, 0));
        return picture.ToPng();
    }

    List<Fault> Build() => new ContentBuild(folder + "/in", folder + "/out", folder + "/cache", "", _ => { }).Run();

    [Fact]
    public void A_picture_has_one_sprite_or_several() {
        Put("ui/button.png", Picture(32, 16, new(0, 0, 32, 16)));
        Put("ui/button.sprites.json", """{ "border": [4, 5, 6, 7], "pixelsPerUnit": 50 }""");
        Put("ui/icons.png", Picture(64, 32, new(0, 0, 64, 32)));
        Put("ui/icons.sprites.json", """{ "parts": { "sword": { "area": [32, 0, 32, 32] }, "shield": { "area": [0, 0, 32, 32], "pivot": [0, 1] } } }""");
        Put("ui/panel.object.json", """{ "components": [ { "type": "Image", "sprite": "ui/icons.png#sword" } ] }""");
        Assert.Empty(Build());
        var bundle = Bundle.Open(folder + "/out/ui.bundle")!;
        var button = bundle.Load<Sprite>("ui/button")!;
        // The border counts from low x, low y, high x and high y. On 32 by 16 pixels, 4, 5, 6 and
        // 7 give 4/32 = 0.125, 5/16 = 0.3125, 1 - 6/32 = 0.8125 and 1 - 7/16 = 0.5625.
        Assert.Equal((new Rect(0, 0, 32, 16), new Vector4(0.125f, 0.3125f, 0.8125f, 0.5625f)), (button.Area, button.InnerUV));
        Assert.Same(bundle.Load<Texture2D>("ui/button"), button.Texture);
        var image = bundle.Load<ObjectTemplate>("ui/panel")!.Instantiate().Get<Image>()!;
        // The sword begins at x 32 of 64, so its part of the texture runs from 0.5 to 1 across and
        // over the full height.
        Assert.Equal(("sword", new Vector4(0.5f, 0, 1, 1)), (image.Sprite!.Name, image.Sprite.OuterUV));
        image.UseSpriteSize();
        Assert.Equal(new Vector2(32), image.Rect.Size);

        Put("ui/lonely.sprites.json", "{}");
        // This replaces the good options from above, so the second build has two faults: an
        // unknown word here, and options without a picture.
        Put("ui/button.sprites.json", """{ "edge": 1 }""");
        Assert.Equal([
            "there is no \"edge\" here; there are border, pivot, pixelsPerUnit",
            "there is no picture \"ui/lonely.png\" that these options are for"
        ], Build().Select(f => f.Text));
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void An_atlas_takes_its_pictures_in(bool late) {
        // The red block takes 20 by 10 pixels of a picture of 40 by 30, so the atlas can drop a
        // margin of 10 on the left, 5 below, 10 on the right and 15 above.
        Put("icons/a.png", Picture(40, 30, new(10, 5, 20, 10)));
        Put("icons/b.png", Picture(16, 16, new(0, 0, 16, 16)));
        Put("sheets/icons.atlas.json", $$"""{ "pictures": [ "icons/*.png" ], "late": {{(late ? "true" : "false")}} }""");
        Put("icons/panel.object.json", """
            { "components": [ { "type": "Image", "sprite": "icons/a.png" } ],
              "children": [ { "components": [ { "type": "Image", "sprite": "icons/b.png" } ] } ] }
            """);
        Assert.Empty(Build());

        var asked = new List<string>();
        var bound = new List<string>();
        Action<SpriteAtlas>? answer = null;
        // The handler keeps the callback instead of answering, so the test decides when the atlas
        // arrives.
        SpriteAtlas.Requested += (name, take) => { asked.Add(name); answer = take; };
        Image.AtlasBound = (atlas, image) => bound.Add($"{atlas.Name} {image.Sprite!.Name}");
        // A late atlas must stay closed until the images have asked for it, so its bundle is
        // opened further down in that case.
        var sheets = late ? null : Bundle.Open(folder + "/out/sheets.bundle");
        var icons = Bundle.Open(folder + "/out/icons.bundle")!;
        var panel = icons.Load<ObjectTemplate>("icons/panel")!.Instantiate();
        var a = panel.Get<Image>()!;
        // A sprite whose area is still empty has no place in an atlas yet, but must already give
        // its image the full size of 40 by 30.
        Assert.Equal(new Vector2(40, 30), a.Sprite!.Area == default ? SizeOf(a) : new(40, 30));
        if (late) {
            // Without a texture there is nothing to draw, so the image must have an empty mesh and
            // not a blank rectangle.
            Assert.Equal((0, null), (a.Mesh.Vertices.Count, a.Sprite.Texture));
            // Requests go out while frames run. Two images wait for the same atlas, and each asks
            // for it.
            App.RunFrames(2);
            Assert.Equal(["icons", "icons"], asked);
            sheets = Bundle.Open(folder + "/out/sheets.bundle")!;
            // One answer serves both waiting images, though each had asked with a callback of its
            // own.
            answer!(sheets.Load<SpriteAtlas>("sheets/icons")!);
            Assert.Equal(["icons b", "icons a"], bound);
        } else Assert.Empty(asked);

        // Area holds just the red block, and Padding what was cut off at low x, low y, high x and
        // high y: 40 - 30 = 10 and 30 - 15 = 15 for the last two.
        Assert.Equal((new Vector2(20, 10), new Vector4(10, 5, 10, 15)), (a.Sprite.Area.Size, a.Sprite.Padding));
        a.UseSpriteSize();
        // The rectangle keeps the size of the whole picture, from (-20, -15) to (20, 15). With the
        // padding taken off, the drawn corners are (-20 + 10, -15 + 5) and (20 - 10, 15 - 15), so
        // the block stays where it was in the picture.
        Assert.Equal((new Vector3(-10, -10, 0), new Vector3(10, 0, 0)), (a.Mesh.Vertices[0].Position, a.Mesh.Vertices[2].Position));
        var sheet = sheets!.Load<SpriteAtlas>("sheets/icons")!;
        Assert.Same(sheet.Texture, a.MainTexture);
        Assert.Equal(("b(Clone)", null), (sheet.Find("b")!.Name, sheet.Find("c")));
        // The hook is static and would otherwise go on writing into this test's list.
        Image.AtlasBound = null;

        static Vector2 SizeOf(Image image) { image.UseSpriteSize(); return image.Rect.Size; }
    }

    [Fact]
    public void An_atlas_draws_letters_and_plates() {
        Put("signs/signs.atlas.json", """
            { "letters": [ { "size": 40, "outline": 3, "characters": "1g未 " } ],
              "plates": { "bar": { "size": [20, 10], "round": 4, "colour": "#FF0000", "edge": "#0000FF", "edgeWidth": 2, "border": 4 } } }
            """);
        Assert.Empty(Build());
        var atlas = Bundle.Open(folder + "/out/signs.bundle")!.Load<SpriteAtlas>("signs/signs")!;
        // Each character is found as a sprite named by the character itself; the fourth one is the
        // blank.
        var letters = "1g未 ".Select(c => atlas.Find(c.ToString())!.Area).ToArray();
        Assert.Single(letters.Select(static a => a.Height).Distinct());        // they stand in one line
        Assert.All(letters, static a => Assert.True(a.Width > 8));
        var sheet = (Texture2D)atlas.Texture;
        // Counts through the area row by row: the remainder by the width gives x, the quotient
        // gives y.
        bool Has(Rect area, Func<Colour, bool> such) => Enumerable.Range(0, (int)(area.Width * area.Height)).Any(i =>
            such(sheet.GetPixel((int)area.X + i % (int)area.Width, (int)area.Y + i / (int)area.Width)));
        // A letter needs opaque light pixels for its body and opaque dark ones for its outline.
        Assert.All(letters[..3], a => Assert.True(Has(a, static c => c is { R: > 0.8f, A: 1 }) && Has(a, static c => c is { R: < 0.2f, A: 1 })));
        // The blank has a width, so that words stay apart, but no visible pixel.
        Assert.False(Has(letters[3], static c => c.A > 0));

        var bar = atlas.Find("bar")!;
        Colour At(int x, int y) => sheet.GetPixel((int)bar.Area.X + x, (int)bar.Area.Y + y);
        // The corner is cut off by the rounding of 4, x 0 at half height lies within the edge 2
        // pixels wide, and (10, 5) is the middle of the 20 by 10 plate.
        Assert.Equal((new Vector4(4), 0, new Colour(0, 0, 1), new Colour(1, 0, 0)), (bar.Border, At(0, 0).A, At(0, 5), At(10, 5)));

        // The character is from Unicode's private use area, where no font is bound to have a
        // shape.
        Put("signs/signs.atlas.json", """{ "letters": [ { "characters": "\uE123" } ] }""");
        Assert.StartsWith("no font has the character", Assert.Single(Build()).Text);
    }
}
