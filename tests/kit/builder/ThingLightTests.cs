/*
 * Checks the light that is stored for still things, from its charts to the finished scene. Read
 * turns the yard's description into a mesh with charts, which lay its triangles out on a picture;
 * SkyShade tells how much of the sky a place on that mesh sees. The last test runs the scene
 * importer on files in a temporary folder and watches its cache. Most numbers in the tests follow
 * from the sizes in Box.
 */
using System.Numerics;
using System.Text;
using Builder;
using Engine;
using Engine.Assets;
using Engine.Graphics;

namespace Kit.Tests;

/// <summary>The stored light of things that stand still: a yard with a high wall along one side.</summary>
public sealed class ThingLightTests : IDisposable {
    /// <summary>
    /// The floor's top lies at height 0. The wall is 4 high and its inner face stands at z = 3.8,
    /// since it is 0.4 thick around z = 4. "light" is the number of pixels for each metre.
    /// </summary>
    const string Box = """
        { "light": 4, "shapes": [
            { "shape": "Box", "size": [8, 0.2, 8], "position": [0, -0.1, 0], "bevel": 0.05 },
            { "shape": "Box", "size": [8, 4, 0.4], "position": [0, 2, 4] },
            { "shape": "Cylinder", "size": [1, 2, 1], "position": [-2, 1, -2], "sides": 12 } ] }
        """;

    readonly string root = Directory.CreateTempSubdirectory("yard").FullName;

    public ThingLightTests() => App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = root });

    public void Dispose() {
        App.Stop();
        Directory.Delete(root, true);
    }

    static Mesh Read(out LightCharts charts) {
        var mesh = MeshImporter.Read(ContentNode.Read("yard.mesh.json", Encoding.UTF8.GetBytes(Box)), out var made);
        charts = made!;
        return mesh;
    }

    /// <summary>Each pixel belongs to one triangle at most, and shows the place that the triangle has there.</summary>
    [Fact]
    public void Charts_never_lie_over_each_other() {
        var mesh = Read(out var charts);
        // The second set of coordinates runs over the picture from 0 to 1, so it is multiplied by
        // the size to count in pixels.
        var uv = mesh.Get<Vector2>(VertexData.Uv1);
        var (places, corners, size) = (mesh.Positions, mesh.Indices, new Vector2(charts.Width, charts.Height));
        var taken = new HashSet<(int, int)>();
        for (int i = 0; i < corners.Length; i += 3) {
            var (a, b, c) = (uv[corners[i]] * size, uv[corners[i + 1]] * size, uv[corners[i + 2]] * size);
            // This is twice the area, with a sign. The weights below are divided by it, so the
            // sign cancels and triangles of either turn work.
            float area = Cross(b - a, c - a);
            for (int y = 0; y < charts.Height; y++)
                for (int x = 0; x < charts.Width; x++) {
                    // A pixel is judged at its centre, hence the half.
                    var p = new Vector2(x + 0.5f, y + 0.5f);
                    float u = Cross(b - p, c - p) / area, v = Cross(c - p, a - p) / area, w = 1 - u - v;
                    // The small margin leaves out pixels right on an edge, which two neighbours
                    // share. Written as a negation it also skips a triangle without area, whose
                    // weights may be no numbers at all.
                    if (!(Math.Min(u, Math.Min(v, w)) > 1e-3f)) continue;
                    Assert.True(taken.Add((x, y)), $"two triangles have pixel {x}, {y}");
                    // The three weights add up to 1 and give the place in space that this pixel
                    // stands for, to compare with the spot that the charts have stored.
                    var place = places[corners[i]] * u + places[corners[i + 1]] * v + places[corners[i + 2]] * w;
                    Assert.Equal(0, Vector3.Distance(charts.Spots[y * charts.Width + x].Place, place), 0.01f);
                }
        }
        // Guards against charts that are empty or too small: the floor's top alone, 8 by 8 metres
        // at 4 by 4 pixels each, needs 1024 pixels.
        Assert.True(taken.Count > 8 * 8 * 4 * 4);
    }

    /// <summary>
    /// The second case names corner 7 where there are just three positions; the third asks for 32
    /// pixels a metre on a box of 900 metres.
    /// </summary>
    [Theory]
    [InlineData("""{ "light": 4, "positions": [[0, 0, 0]], "triangles": [] }""", "no triangles")]
    [InlineData("""{ "light": 4, "positions": [[0, 0, 0], [1, 0, 0], [0, 1, 0]], "triangles": [0, 1, 7] }""", "7")]
    [InlineData("""{ "light": 32, "shapes": [ { "shape": "Box", "size": [900, 900, 900] } ] }""", "give it fewer for each metre")]
    public void What_can_not_be_lit_is_a_fault_of_its_file(string text, string fault) =>
        Assert.Contains(fault, Assert.Throws<ContentException>(() =>
            MeshImporter.Read(ContentNode.Read("yard.mesh.json", Encoding.UTF8.GetBytes(text)))).Message);

    /// <summary>
    /// Twice the signed area of the triangle between a and b; it changes its sign when they are
    /// swapped.
    /// </summary>
    static float Cross(Vector2 a, Vector2 b) => a.X * b.Y - a.Y * b.X;

    [Fact]
    public void A_corner_gets_less_light_than_the_open() {
        var yard = Read(out _);
        var shade = new SkyShade([(yard.Positions, yard.Indices, Engine.Maths.Matrix4.Identity)]);
        // Asks at x = 1, away from the cylinder, looking straight up. Value throws if the place
        // counts as inside something.
        float Floor(float z) => shade.At(new(1, 0, z), Vector3.UnitY)!.Value;
        Assert.Equal(1, Floor(-3.9f), 0.05f);
        // The light has to fall steadily toward the wall: 3.7 is 0.1 before its face, 2.5 is 1.3
        // before it, and 0 is the middle of the yard.
        Assert.True(Floor(3.7f) < 0.6f && Floor(3.7f) < Floor(2.5f) - 0.05f && Floor(2.5f) < Floor(0) - 0.05f, $"{Floor(3.7f)}, {Floor(2.5f)}, {Floor(0)}");
        Assert.Null(shade.At(new(0, 1, 4), Vector3.UnitY));                     // in the wall
        // A comparison with null is false, so this also fails if either place were taken to be
        // inside the wall.
        Assert.True(shade.At(new(1, 0.1f, 3.8f), -Vector3.UnitZ) < shade.At(new(1, 3.5f, 3.8f), -Vector3.UnitZ) - 0.1f,
            "the foot of the wall is darker than its top");
    }

    /// <summary>The scene has its picture, and whoever saves it with other blanks waits for nothing.</summary>
    [Fact]
    public void A_scene_with_light_beside_it_is_lit_once() {
        void Write(string name, string text) => File.WriteAllText(Path.Combine(root, name), text);
        Write("yard.mesh.json", Box);
        // These options lie beside the scene under the same name; they say where the picture goes
        // and which level gives the sun.
        Write("yard.light.json", """{ "picture": "yard/shade.png", "level": "a.level.json" }""");
        Write("a.level.json", """{ "light": { "sun": [[10, -60], [50, 0], [10, 60]] } }""");
        const string scene = """
            { "objects": [
                { "name": "Air", "components": [ { "type": "SceneEnvironment" } ] },
                { "name": "Yard", "components": [ { "type": "MeshRenderer", "mesh": "yard.mesh.json" } ] },
                { "name": "Cart", "tag": "Moves", "components": [ { "type": "MeshRenderer", "mesh": "yard.mesh.json" } ] } ] }
            """;
        Write("yard.scene.json", scene);
        // The kept light is one file in the cache, and the time of its last write shows whether
        // the light was worked out anew.
        string cache = Path.Combine(root, ".cache"), kept = Path.Combine(cache, "yard.scene.json.light");
        string Import() {
            // Source and importer are new each time, so the cache folder is what one import can
            // hand to the next.
            var source = new Source(root, "yard.scene.json", cacheFolder: cache);
            var importer = new LitSceneImporter(root);
            Assert.True(importer.Takes("yard.scene.json"));
            importer.Import(source);
            Assert.Empty(source.Faults);
            Assert.Contains(source.Outputs, static o => o is { Path: "yard/shade.png", Kind: nameof(Texture2D) });
            return Encoding.UTF8.GetString(source.Outputs.Find(static o => o.Path == "yard.scene.json")!.Data);
        }
        string text = Import();
        // Splitting at a word that occurs once gives two pieces: the Yard has its place in the
        // picture, and the Cart, tagged "Moves", has none.
        Assert.Equal(2, text.Split("lightmapScaleOffset").Length);              // what moves has none
        var made = File.GetLastWriteTimeUtc(kept);
        // Just blanks are added, so the text differs while the scene means the same, and the kept
        // light must stay untouched.
        Write("yard.scene.json", scene.Replace("{ ", "{  "));
        Import();
        Assert.Equal(made, File.GetLastWriteTimeUtc(kept));
        // Moving the yard by one metre changes what is lit, so the kept file has to be written
        // again.
        Write("yard.scene.json", scene.Replace("\"Yard\",", "\"Yard\", \"position\": [0, 0, 1],"));
        Import();
        Assert.NotEqual(made, File.GetLastWriteTimeUtc(kept));
    }
}
