/*
 * Checks the meshes, textures and materials that UI graphics produce, mostly by setting a property
 * and reading the result at once, without running a frame. New and NewImage build a graphic on a
 * canvas of its own, and Area measures its triangles. The raw image tests put lambdas into the
 * static hooks of RawImage and so play the loader themselves, choosing when a load is answered;
 * the hooks must be set before a texture name is.
 */
using System.Numerics;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace Engine.Tests;

public class GraphicTests : EngineTest {
    /// <summary>
    /// The pivot at zero makes mesh positions run from 0,0 to width,height, so tests can write
    /// expected points directly.
    /// </summary>
    static T New<T>(float width = 100, float height = 100) where T : Graphic, new() {
        var graphic = new SceneObject("graphic", new SceneObject("canvas").Add<Canvas>().Transform).Add<T>();
        (graphic.Rect.Pivot, graphic.Rect.Size) = (Vector2.Zero, new(width, height));
        return graphic;
    }

    // A picture of 20 x 10 pixels with a border of 4.
    static Image NewImage(ImageKind kind, float width, float height) {
        var image = New<Image>(width, height);
        (image.Kind, image.Sprite) = (kind, new Sprite(new Texture2D(20, 10)) { Border = new(4) });
        return image;
    }

    /// <summary>
    /// Half the length of the cross product is a triangle's area, whichever way it winds.
    /// Overlapping triangles count twice, so a match with width times height speaks against both
    /// gaps and overlaps.
    /// </summary>
    static float Area(UIMesh mesh) {
        float sum = 0;
        for (int i = 0; i < mesh.Triangles.Count; i += 3) {
            var a = mesh.Vertices[mesh.Triangles[i]].Position;
            var b = mesh.Vertices[mesh.Triangles[i + 1]].Position;
            var c = mesh.Vertices[mesh.Triangles[i + 2]].Position;
            sum += Vector3.Cross(b - a, c - a).Length() / 2;
        }
        return sum;
    }

    [Theory]
    [InlineData(ImageKind.Simple, 100, 50, 4)]
    [InlineData(ImageKind.Sliced, 100, 50, 36)]
    [InlineData(ImageKind.Sliced, 8, 4, 16)]            // smaller than its borders: only the corners, and they shrink
    [InlineData(ImageKind.Tiled, 32, 12, 64)]           // the middle is 12 x 2 pixels: two across, two up
    public void An_image_covers_its_rectangle(ImageKind kind, float width, float height, int vertices) {
        // Each patch has four vertices of its own: nine patches make 36, four corners 16. Tiled at
        // 32 x 12, the borders leave 24 x 4 for the middle, which gives 4 middle tiles, 8 edge
        // tiles and 4 corners: 16 patches, 64 vertices.
        var image = NewImage(kind, width, height);
        Assert.Equal(width * height, Area(image.Mesh), 1e-2);
        Assert.Equal(vertices, image.Mesh.Vertices.Count);
        Assert.Contains(image.Mesh.Vertices, v => v.UV1 is { X: 1, Y: 1, W: 1 } && v.UV0 is { X: 1, Y: 1, W: 1 });
    }

    [Fact]
    public void An_image_stays_in_its_rectangle_when_the_pivot_moves() {
        var image = NewImage(ImageKind.Simple, 100, 50);
        // The smallest sum of X and Y picks the lower left corner. Positions are relative to the
        // pivot, so moving the pivot to the upper right corner puts this one at -100,-50.
        Assert.Equal(Vector3.Zero, image.Mesh.Vertices.Select(v => v.Position).MinBy(p => p.X + p.Y));
        image.Rect.Pivot = Vector2.One;
        Assert.Equal(new Vector3(-100, -50, 0), image.Mesh.Vertices.Select(v => v.Position).MinBy(p => p.X + p.Y));
    }

    /// <summary>
    /// The radial points fit a clockwise sweep from the top: 0.3 is 108 degrees and takes in the
    /// right side at 90 but not the left at 270; 0.9 ends at 324, short of 40,90 at about 346.
    /// </summary>
    [Theory]
    [InlineData(FillKind.Horizontal, 0.3f, 99, 50, 10, 50)]
    [InlineData(FillKind.Vertical, 0.3f, 50, 99, 50, 10)]
    [InlineData(FillKind.Radial, 0.3f, 20, 50, 80, 50)]
    [InlineData(FillKind.Radial, 0.9f, 40, 90, 60, 90)]
    public void A_filled_image_shows_so_much_of_it(FillKind fill, float amount, float outsideX, float outsideY, float insideX, float insideY) {
        var image = NewImage(ImageKind.Filled, 100, 100);
        (image.Fill, image.FillAmount) = (fill, amount);
        Assert.False(Covers(image.Mesh, new(outsideX, outsideY)));
        Assert.True(Covers(image.Mesh, new(insideX, insideY)));
        // Only straight fills have an area proportional to the amount, 3000 for 0.3; a sector of a
        // square does not.
        if (fill != FillKind.Radial) Assert.Equal(amount * 10000, Area(image.Mesh), 1);
        image.FillAmount = 0;
        Assert.Empty(image.Mesh.Triangles);
        // Amounts above one act as one, so the whole 100 x 100 is drawn.
        image.FillAmount = 7;
        Assert.Equal(10000, Area(image.Mesh), 1);

        // A point is inside when it lies to the right of all three edges or on them. A triangle
        // wound the other way would not count, so this checks the winding too.
        static bool Covers(UIMesh mesh, Vector2 p) {
            for (int i = 0; i < mesh.Triangles.Count; i += 3) {
                bool isInside = true;
                for (int k = 0; k < 3; k++) {           // clockwise
                    Vector3 a = mesh.Vertices[mesh.Triangles[i + k]].Position, b = mesh.Vertices[mesh.Triangles[i + (k + 1) % 3]].Position;
                    isInside &= (b.X - a.X) * (p.Y - a.Y) - (b.Y - a.Y) * (p.X - a.X) <= 0;
                }
                if (isInside) return true;
            }
            return false;
        }
    }

    [Fact]
    public void A_polygon_has_its_corners_where_the_distances_say() {
        var chart = New<Polygon>();
        // Corners go clockwise from the top around the centre 50,50, at a distance of 1 for 50
        // units: 0.5 to the right gives 75,50, and 0 at the bottom falls on the centre. The fifth
        // distance belongs to the top again and closes the ring.
        chart.Draw(4, [1, 0.5f, 0, 1, 1]);
        Assert.Equal([new(50, 50, 0), new(50, 100, 0), new(75, 50, 0), new(50, 50, 0), new(0, 50, 0), new(50, 100, 0)],
            chart.Mesh.Vertices.Select(v => Vector3.Round(v.Position)));
        Assert.Equal(12, chart.Mesh.Triangles.Count);
        chart.Sides = 2;
        Assert.Empty(chart.Mesh.Triangles);
    }

    [Fact]
    public void A_raw_image_loads_its_texture_while_it_is_enabled() {
        var told = new List<string>();
        Action<Texture?>? answer = null;
        Action? again = null;
        // The handle is the length of the log after the entry, so "unload 4" refers to the load
        // that stands fourth in the list.
        RawImage.LoadHook = (name, loaded) => { told.Add($"load {name}"); answer = loaded; return told.Count; };
        RawImage.UnloadHook = id => told.Add($"unload {id}");
        RawImage.WatchQualityHook = change => { again = change; return "watch"; };
        RawImage.UnwatchQualityHook = handle => told.Add($"end {handle}");
        var image = New<RawImage>();
        image.TextureName = "sea";
        // Keeps the callback of the first load beyond the change of name, to show that its late
        // answer is dropped.
        var late = answer!;
        image.TextureName = "sky";
        late(new Texture2D(1, 1));
        Assert.Null(image.Texture);
        var sky = new Texture2D(2, 2);
        answer!(sky);
        Assert.Same(sky, image.MainTexture);
        // The same again with an unchanged name: the quality change starts a new load, the old
        // callback no longer counts, and the picture already there stays until the new answer
        // comes.
        late = answer!;
        again!();
        late(new Texture2D(1, 1));                      // of the quality before
        Assert.Same(sky, image.MainTexture);
        image.Enabled = false;
        Assert.Null(image.Texture);
        Assert.Equal("load sea, unload 1, end watch, load sky, unload 4, load sky, unload 6, end watch", string.Join(", ", told));
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_substitute_for_a_missing_picture_leaves_no_load_open(bool answersAtOnce) {
        var open = new List<long>();
        long last = 0;
        Action<Texture?>? answer = null;
        RawImage.LoadHook = (name, loaded) => {
            long mine = ++last;
            open.Add(mine);
            // When answered at once, the callback runs before the image has been given the handle.
            // The null leads SetHook to name the substitute, so a second load starts and returns
            // inside the first.
            if (answersAtOnce) loaded(null); else answer = loaded;
            return mine;
        };
        // Removing fails for a handle that is unknown or already given back, so a double unload
        // fails the test as well as a forgotten one.
        RawImage.UnloadHook = id => Assert.True(open.Remove(id), $"nobody gave {id}");
        RawImage.SetHook = (image, texture) => { if (texture == null) image.TextureName = "substitute"; };
        var image = New<RawImage>();
        image.TextureName = "missing";
        answer?.Invoke(null);
        image.TextureName = "other";
        answer?.Invoke(null);
        // Only the newest load may still be open, whichever way the answers came; destroying the
        // object then has to give that one back.
        Assert.Equal([last], open);
        image.SceneObject.DestroyNow();
        Assert.Empty(open);
    }

    [Fact]
    public void An_image_asks_for_each_atlas_that_it_comes_to_need() {
        var asked = new List<string>();
        SpriteAtlas.Requested += (name, _) => asked.Add(name);
        // The handler ignores its second argument, so no atlas arrives. A change of sprite asks
        // for the atlas it names, even one asked for before.
        var (tools, fish) = (Asset.Parse<Sprite>("""{ "atlas": "tools" }"""), Asset.Parse<Sprite>("""{ "atlas": "fish" }"""));
        var image = New<Image>();
        image.Sprite = tools;
        image.Sprite = fish;
        image.Kind = ImageKind.Sliced;                  // still the same need
        image.Sprite = tools;
        Assert.Equal(["tools", "fish", "tools"], asked);
    }

    /// <summary>
    /// Marks itself again while being filled, which must lead to one fill in each frame and not to
    /// an endless loop. It adds nothing to the mesh.
    /// </summary>
    sealed class Changing : Graphic {
        public int Filled;
        protected override void FillMesh(UIMesh mesh) { Filled++; MarkGeometry(); }
    }
    /// <summary>
    /// Names three vertices without adding any; the frame has to go on and report this as an error.
    /// </summary>
    sealed class Broken : Graphic {
        protected override void FillMesh(UIMesh mesh) => mesh.AddTriangle(0, 1, 2);
    }
    sealed class Red : Component, IMaterialModifier {
        public Material Modify(Material material) => new(material.Shader) { Name = "red" };
    }

    [Fact]
    public void Own_graphics_fill_their_mesh_when_they_are_marked() {
        var changing = New<Changing>();
        App.RunFrames(5);
        Assert.Equal(5, changing.Filled);
        // With its pivot at zero the graphic begins at the centre of the screen, so one unit right
        // and up is just inside.
        Assert.Equal(changing.SceneObject, Pointer.Cast(new(Screen.Width / 2 + 1, Screen.Height / 2 + 1))[0].Target);       // empty, but it can be hit
        var image = New<Image>();
        Assert.Equal("Default UI Material", image.DrawnMaterial.Name);
        image.SceneObject.Add<Red>();
        image.MarkMaterial();
        Assert.Equal("red", image.DrawnMaterial.Name);
        New<Broken>();
        App.RunFrames(1);
        Assert.Contains("0 vertices", TakeError());
    }
}
