/*
 * Makes a picture of stored light for a scene that has a light file beside it, and writes what
 * refers to that picture into the scene's text. Import reads the options and the sun's way, then
 * hands Lit to TextImporter as the step that rewrites the text. Lit walks the objects for
 * renderers and lamps, has SceneLight make the picture, and With puts in the new members.
 * SceneLight answers by position, so the list of renderers must grow in step with what is added to
 * it.
 */
using System.Globalization;
using System.Numerics;
using System.Text;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Builder;

/// <summary>
/// A scene beside which a file says how it is lit: "town.light.json" beside "town.scene.json". What stands still there and has a mesh with
/// "light" gets its share of a picture, which goes into the scene's surroundings.
/// </summary>
sealed class LitSceneImporter(string root) : IImporter {
    internal static readonly string[] Names = ["picture", "level"];
    const string Scene = ".scene.json", Light = ".light.json";

    public int Version => 8;
    public bool NeedsMainThread => true;                // meshes
    public bool Takes(string path) =>
        path.EndsWith(Light, StringComparison.Ordinal)
        || path.EndsWith(Scene, StringComparison.Ordinal) && File.Exists(Path.Combine(root, LightOf(path)));

    static string LightOf(string scene) => scene[..^Scene.Length] + Light;

    public void Import(Source file) {
        // A light file makes nothing itself; it only fails here when its scene is missing. The
        // work is done when that scene is imported.
        if (file.Path.EndsWith(Light, StringComparison.Ordinal)) {
            if (file.Open(file.Path[..^Light.Length] + Scene) == null) throw file.Node.Fault($"there is no scene beside it that it could light");
            return;
        }
        var options = ContentNode.Read(LightOf(file.Path), file.Open(LightOf(file.Path))!);
        options.Allow(Names);
        string picture = (options.Get("picture") ?? throw options.Fault("expected a \"picture\": the path of the one that is made")).Text;
        var level = options.Get("level") ?? throw options.Fault("expected a \"level\": the one round it, whose sun goes its way here, too");
        byte[] outside = file.Open(level.Text) ?? throw level.Fault($"there is no file \"{level.Text}\"");
        var light = ContentNode.Read(level.Text, outside).Get("light") ?? throw level.Fault("that level has no \"light\"");
        new TextImporter().Import(file, text => Lit(file, text, picture, LevelLightSource.WayOf(light)));
    }

    static byte[] Lit(Source file, byte[] text, string picture, List<Vector2> sun) {
        var meshes = new Dictionary<string, LitMesh>();
        var (renderers, lamps) = (new List<ContentNode>(), new List<ContentNode>());
        var light = new SceneLight(sun);
        ContentNode? surroundings = null;
        Walk(ContentNode.Read(file.Path, text).Get("objects")?.List ?? [], Matrix4.Identity, true);
        // LitMesh builds its mesh only when asked, which the walk does not do, so there is nothing
        // to close yet.
        if (surroundings == null) return text;
        var (texture, places) = light.Make(file);
        foreach (var mesh in meshes.Values) mesh.Close();
        if (texture.Length == 0) return text;
        file.AddFor(picture, typeof(Texture2D), texture, compress: true);
        // The comma at the end needs a member behind it: the "type" by which the walk knew this
        // component.
        var added = new List<(int At, string Text)> { (surroundings.Start, $"\"lightmaps\": [{{ \"shadowMask\": \"{picture}\", \"holdsTimes\": true }}], ") };
        // Entry i belongs to renderers[i]. NaN marks a thing without charts; the pattern
        // recognises it, where a comparison with != would let it through.
        for (int i = 0; i < places.Length; i++)
            if (places[i] is { X: not float.NaN } p) {
                // With a decimal comma 0.5 would become 0,5 and so two numbers.
                string place = string.Create(CultureInfo.InvariantCulture, $"[{p.X}, {p.Y}, {p.Z}, {p.W}]");
                added.Add((renderers[i].Start, $"\"lightmapIndex\": 0, \"lightmapScaleOffset\": {place}, "));
            }
        // Counted from 0, channel 3 is the last of a pixel's four values, where SceneLight puts
        // the share of lamp light that arrives.
        const string inMask = $"\"bake\": {{ \"kind\": \"{nameof(BakeKind.Mixed)}\", \"isBaked\": true, \"channel\": 3 }}, ";
        foreach (var lamp in lamps) added.Add((lamp.Start, inMask));
        return With(text, added);

        // Below something that may move nothing stands still, but lamps are gathered there all the
        // same.
        void Walk(List<ContentNode> objects, Matrix4 parent, bool stands) {
            foreach (var node in objects) {
                var place = Placed.PoseOf(node, parent);
                bool isStill = stands && StandsStill(node);
                foreach (var component in node.Get("components")?.List ?? []) {
                    if (component.Get("type")?.Text == nameof(SceneEnvironment)) surroundings ??= component;
                    if (Lamp.Of(component, place) is { } lamp) {
                        light.Lamps.Add(lamp);
                        lamps.Add(component);
                    }
                    // What is passed over here or in the next line neither gets stored light nor
                    // stands in the way of any.
                    if (!isStill || component.Get("type")?.Text != nameof(MeshRenderer) || component.Get("shadows") != null) continue;
                    if (component.Get("mesh") is not { } mesh || !mesh.Text.EndsWith(".mesh.json", StringComparison.Ordinal)) continue;
                    // Things with the same mesh share one LitMesh, so its file is hashed once,
                    // while each keeps its own pose.
                    if (!meshes.TryGetValue(mesh.Text, out var known)) meshes.Add(mesh.Text, known = new(file, mesh));
                    light.Add(known, place);
                    renderers.Add(component);
                }
                Walk(node.Get("children")?.List ?? [], place, isStill);
            }
        }
    }

    // Scripts find what has a tag or an id, and other components may move it.
    static bool StandsStill(ContentNode node) =>
        node.Get("tag") == null && node.Get("id") == null && node.Get("active")?.Bool != false &&
        (node.Get("components")?.List ?? []).TrueForAll(static c => c.Get("type")?.Text is
            nameof(MeshRenderer) or "SceneModelBinding" or "BoxCollider" or "SphereCollider" or "CapsuleCollider" or "MeshCollider");

    // As the first members of their objects, so that all lines keep their numbers.
    static byte[] With(byte[] text, List<(int At, string Text)> added) {
        // Offsets of nodes count from behind the byte order mark. With its 3 bytes, an object at
        // 10 gets its new member at 3 + 10 + 1 = 14.
        int first = text.AsSpan().StartsWith(Encoding.UTF8.Preamble) ? Encoding.UTF8.Preamble.Length : 0, done = 0;
        var written = new MemoryStream();
        // Sorted, because each step copies the text from done up to the next place and cannot go
        // back.
        foreach (var (at, more) in added.OrderBy(static a => a.At)) {
            int from = first + at + 1;                  // behind its bracket
            written.Write(text, done, from - done);
            written.Write(Encoding.UTF8.GetBytes(more));
            done = from;
        }
        written.Write(text, done, text.Length - done);
        return written.ToArray();
    }
}
