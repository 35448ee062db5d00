using System.Globalization;
using System.Numerics;
using System.Text;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;

namespace Builder;

/// <summary>
/// Maps of a world, drawn from above. "coast.map.json" names a "level" with its ground and what grows there, "scenes" or objects that stand as they are,
/// and "pictures": each the middle ("at", x and z) of what it shows, how many metres it is "tall", and its "size" in pixels. The game asks for
/// the pictures by their names; the file itself becomes a text with the cameras that would have taken them.
/// </summary>
sealed class MapImporter : IImporter {
    internal static readonly string[] Names = ["level", "scenes", "pictures"];
    internal static readonly string[] PictureNames = ["at", "tall", "size"];

    const float EyeHeight = 500, Far = 1000;
    const int Sharp = 2;                                // pixels of the picture for one that the game's maps count
    static readonly (int, int)[] sizes = [(1024, 1024), (1024, 512), (512, 1024)];      // those that the game's maps know

    public int Version => 7;
    public bool NeedsMainThread => true;                // meshes
    public bool Takes(string path) => path.EndsWith(".map.json", StringComparison.Ordinal);

    public void Import(Source file) {
        file.Node.Allow(Names);
        var world = new MapWorld(file);
        var cameras = new StringBuilder("MiniMapInfo = {\n");
        int number = 0;
        foreach (var (name, node) in Ground.Needed(file.Node, "pictures").Members) {
            node.Allow(PictureNames);
            var middle = Ground.Place(Ground.Needed(node, "at"));
            float tall = Ground.Needed(node, "tall").Number;
            float[] size = node.Get("size")?.Numbers(2) ?? [1024, 1024];
            if (!sizes.Contains(((int)size[0], (int)size[1]))) throw node.Get("size")!.Fault($"expected one of {string.Join(", ", sizes)}");
            if (!(tall >= 1)) throw node.Get("tall")!.Fault("expected a metre or more");
            var (width, height) = ((int)size[0], (int)size[1]);
            file.AddFor($"game/maps/{name}.png", typeof(Texture2D), new MapPainter(world, middle, tall, width * Sharp, height * Sharp).Paint(file, name));
            cameras.Append(Camera(++number, name, middle, tall / 2, width, height));
        }
        file.Add(typeof(TextAsset), Encoding.UTF8.GetBytes(cameras.Append("}\n").ToString()));
    }

    // As scripts read it, and scenes without running any.
    static string Camera(int number, string name, Vector2 middle, float half, int width, int height) {
        float aspect = (float)width / height;
        var p = Matrix4.Orthographic(-half * aspect, half * aspect, -half, half, 0.3f, Far);
        string matrix = string.Join(", ", Enumerable.Range(0, 16).Where(i => p[i % 4, i / 4] != 0).Select(i => $"[{i}] = {Text(p[i % 4, i / 4])}"));
        string eye = $"{{ x = {Text(middle.X)}, y = {Text(EyeHeight)}, z = {Text(middle.Y)} }}";
        const string down = "{ x = 0.70710678, y = 0, z = 0, w = 0.70710678 }";
        return $$"""
                [{{number}}] = { Image = "{{name}}.png", CamPixelWidth = {{width}}, CamPixelHeight = {{height}}, CameraPos = {{eye}},
                    CameraRotation = {{down}}, CameraOrthographicSize = {{Text(half)}}, CameraAspect = {{Text(aspect)}}, P = { {{matrix}} } },

            """;
    }

    static string Text(float number) => number.ToString("0.##########", CultureInfo.InvariantCulture);
}
