/*
 * Makes from one description of a part its two meshes and, for each colour, a material, a
 * renderer's data and two objects, one of them for jobs. Import writes the meshes first, since no
 * colour changes them, then the JSON texts, which find each other by paths built from the same
 * name. Shaped turns the written shapes into plain ones for MeshImporter: it scales sides, puts
 * dyes into colours and adds mirrored copies. MeshOf goes the same way for SheetsImporter, which
 * needs the mesh itself.
 */
using System.Globalization;
using System.Text;
using System.Text.Json;
using System.Text.Json.Nodes;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Vexmoor.DOTSAnimation;

namespace Builder;

/// <summary>
/// What people are made of and wear: a body, hair, a coat, a tool, each once in every of its colours. "coat.part.json" with the colour
/// "red" gives coat_red.prefab, coat_red_dots.prefab for figures that jobs move, and a mesh that all its colours share, also with less detail.
/// </summary>
sealed class PartImporter : IImporter {
    const string Target = "game/people_bundle/", Shader = "materials/character.glsl";
    const float LessDetail = 0.6f;

    internal static readonly string[] Names = ["part", "bones", "rigid", "states", "role", "pattern", "materials", "shapes", "colours"];

    // How a shape says that the colours of the part dye it, and how much of that the shader reads in the opacity.
    static readonly Dictionary<string, int> dyes = new() { ["cloth"] = 204, ["trim"] = 153, ["skin"] = 102, ["hair"] = 51, ["eye"] = 26 };

    public int Version => 6;
    public bool NeedsMainThread => true;
    public bool Takes(string path) => path.EndsWith(".part.json", StringComparison.Ordinal);

    public void Import(Source file) {
        var from = file.Node;
        from.Allow(Names);
        string name = AssetData.NameOf(file.Path), part = Needed(from, "part").Text;
        var bones = new Skeleton(file, Needed(from, "bones"));
        bool isRigid = from.Get("rigid")?.Bool ?? false, isFigure = part is "Body" or "Mount";
        // The names fit the two files of BonesImporter: a body or mount takes the skeleton with
        // anchors, other parts the "-part" one without.
        string skeleton = AssetData.NameOf(Needed(from, "bones").Text) + (isFigure ? "" : "-part") + DOTSAnimatorConst.Ext.Skeleton;
        var shapes = Needed(from, "shapes");
        AddMesh(file, name, shapes, bones, isRigid, 1);
        AddMesh(file, name + "_low", shapes, bones, isRigid, LessDetail);
        foreach (var (colour, dyed) in Needed(from, "colours").Members) {
            string own = $"{name}_{colour}";
            // The mesh only says which dye a corner takes; the dye's colour stands here, "cloth"
            // as "_Cloth". So one mesh does for all colours.
            file.AddText($"{Target}{own}_look.json", Text(new JsonObject {
                ["type"] = "Material", ["shader"] = Shader,
                ["colours"] = new JsonObject(dyed.Members.Select(d => KeyValuePair.Create(DyeName(d.Value, d.Name), (JsonNode?)d.Value.Text)))
            }));
            // The first shared material must have the path written just above. A rigid part names
            // no skeleton, as its mesh gets no skin.
            file.AddText($"{Target}{own}_data.json", Text(new JsonObject {
                ["type"] = "RD_RendererData", ["partType"] = part, ["meshLODPath"] = new JsonArray($"{name}.mesh", "", $"{name}.mesh", $"{name}_low.mesh"),
                ["dOTSSkeletonBytes"] = isRigid ? [] : new JsonArray(skeleton, "", skeleton, skeleton),
                ["texturePartPath"] = new JsonArray(Texture(from.Get("pattern"))),
                ["sharedMaterials"] = new JsonArray([$"{Target}{own}_look.json", .. (from.Get("materials")?.List ?? []).Select(static m => (JsonNode?)m.Text)])
            }));
            // Both objects use the same data and look. A worn part that is rigid has a plain
            // renderer in both; for a figure only jobs decide.
            foreach (bool byJobs in (ReadOnlySpan<bool>)[false, true]) {
                var made = isFigure
                    ? Figure(own, from.Get("states")?.Text ?? name, from.Get("role")?.Text, bones, byJobs)
                    : Piece(own, isRigid || byJobs);
                file.AddText($"{Target}{own}{(byJobs ? "_dots" : "")}.object.json", Text(made));
            }
        }
    }

    /// <summary>
    /// Shapes may use "eye", which has a fixed grey, but a colour of the part can't set it, so it
    /// is refused like an unknown name.
    /// </summary>
    static string DyeName(ContentNode value, string dye) =>
        dyes.ContainsKey(dye) && dye != "eye" ? $"_{char.ToUpperInvariant(dye[0])}{dye[1..]}"
            : throw value.Fault($"there is no \"{dye}\": parts have cloth, trim, skin and hair");

    // A picture that lies beside the game's other ones, over all of the part.
    static JsonObject Texture(ContentNode? pattern) => pattern == null
        ? new() { ["needMainTexture"] = false }
        : new() { ["textureLODPath"] = new JsonArray(pattern.Text, "", pattern.Text, pattern.Text) };

    /// <summary>
    /// "#shown" is the id that Piece and Figure give the object with the renderer; the names must
    /// change together.
    /// </summary>
    static JsonObject Renderer(string own) => new() { ["type"] = "RD_Renderer", ["m_kData"] = $"{Target}{own}_data.json", ["m_kRenderer"] = "#shown" };

    static JsonObject Shown(bool isPlain) => new() { ["type"] = isPlain ? "MeshRenderer" : "SkinnedRenderer" };

    static JsonObject Piece(string own, bool isPlain) =>
        new() { ["id"] = "shown", ["name"] = own, ["layer"] = "Npc", ["components"] = new JsonArray(Shown(isPlain), Renderer(own)) };

    // Jobs need no objects for bones.
    static JsonObject Figure(string own, string states, string? role, Skeleton bones, bool byJobs) => new() {
        ["id"] = "figure", ["name"] = own, ["layer"] = "Npc",
        ["components"] = new JsonArray(
            new JsonObject { ["type"] = "Animator" },
            new JsonObject {
                ["type"] = "RD_Visible_UniversalAnimator", ["m_kRenderer"] = "#shown", ["m_kAnimatorComponent"] = "#figure",
                ["m_kData"] = role, ["m_bUseDOTS"] = byJobs, ["m_bEnable2DSimulation"] = false,
                ["m_kControllerDataPath"] = $"{states}_controllerdata.bytes", ["m_kAnimationStateAdditionalDataPath"] = $"{states}_additionaldata.bytes",
                ["m_kBoneTransList"] = new JsonArray([.. (byJobs ? bones.AnchorIds : bones.Ids).Select(static id => (JsonNode)("#" + id))])
            }),
        ["children"] = new JsonArray([
            new JsonObject { ["id"] = "shown", ["name"] = "Shown", ["layer"] = "Npc", ["components"] = new JsonArray(Shown(byJobs), Renderer(own)) },
            new JsonObject {
                ["name"] = "Shadow", ["rotation"] = new JsonArray(90, 0, 0), ["scale"] = new JsonArray(0.84, 0.84, 0.84),
                ["components"] = new JsonArray(new JsonObject {
                    ["type"] = "MeshRenderer", ["mesh"] = "Quad", ["material"] = "materials/spot.json", ["shadows"] = "Off"
                })
            },
            .. byJobs ? bones.Anchors() : bones.Children()])
    };

    // ---- meshes ----

    static void AddMesh(Source file, string name, ContentNode shapes, Skeleton bones, bool isRigid, float detail) =>
        Shaped(file.Path, file.Text, shapes, bones, isRigid, detail, mesh => file.AddFor($"{Target}{name}.mesh.json", typeof(Mesh), MeshImporter.Import(mesh)));

    /// <summary>What a part that bends looks like.</summary>
    public static Mesh MeshOf(string path, byte[] text, Skeleton bones) {
        // Shaped calls the action once before it returns, or throws, so the mesh is there at the
        // end. The part is taken as bending even if its file says rigid, so that it has the skin
        // which Canvas.Draw needs.
        Mesh? made = null;
        Shaped(path, Encoding.UTF8.GetString(text), Needed(ContentNode.Read(path, text), "shapes"), bones, false, 1, mesh => made = MeshImporter.Read(mesh));
        return made!;
    }

    /// <summary>
    /// The shapes and the text must be of the same file, as they are paired by order: the nodes
    /// know where a fault lies, the JSON copies can be changed.
    /// </summary>
    static void Shaped(string path, string text, ContentNode shapes, Skeleton bones, bool isRigid, float detail, Action<ContentNode> take) {
        var lines = new List<string>();
        var of = new List<ContentNode>();
        foreach (var (shape, written) in shapes.List.Zip(Plain(text))) {
            // At 0.6, 12 sides become 7, and 6 become 4. The least of 4 holds at full detail too.
            if (written["sides"] is { } sides) written["sides"] = Math.Max(4, (int)MathF.Round(sides.GetValue<int>() * detail));
            bool isTwice = written.Remove("both", out var both) && both!.GetValue<bool>();
            if (written["colour"]?.GetValue<string>() is { } colour && !colour.StartsWith('#')) written["colour"] = Dyed(shape, colour);
            if (isRigid) written.Remove("bone");
            lines.Add(written.ToJsonString());
            of.Add(shape);
            if (!isTwice) continue;
            // The first text is already made, so changing the object in place touches only the
            // second.
            Mirror(written);
            lines.Add(written.ToJsonString());
            of.Add(shape);
        }
        string skin = isRigid ? "" : $"\"skin\": {bones.ToSkin().ToJsonString()}, ";
        try {
            take(ContentNode.Read(path, Encoding.UTF8.GetBytes($"{{ {skin}\"shapes\": [\n{string.Join(",\n", lines)}] }}")));
        } catch (ContentException e) { throw (e.Line >= 2 && e.Line - 2 < of.Count ? of[e.Line - 2] : shapes).Fault(e.Text); }
    }

    // "cloth", or "cloth 0.9" for a darker one.
    static string Dyed(ContentNode shape, string colour) {
        string[] words = colour.Split(' ');
        float bright = 1;
        if (!dyes.TryGetValue(words[0], out int dye) || words.Length > 2
            || words.Length == 2 && !float.TryParse(words[1], CultureInfo.InvariantCulture, out bright))
            throw shape.Get("colour")!.Fault($"expected a colour, or one of {string.Join(", ", dyes.Keys)}, which may be followed by how bright it is");
        // "cloth 0.9" gives 229 and so #E5E5E5CC, "cloth" alone #FFFFFFCC. An eye is #3A3A3A1A,
        // whatever brightness follows it.
        int grey = words[0] == "eye" ? 0x3A : (int)(Math.Clamp(bright, 0, 1) * 255);
        return $"#{grey:X2}{grey:X2}{grey:X2}{dye:X2}";
    }

    // The same on the right side.
    static void Mirror(JsonObject shape) {
        // Mirrored across x: [0.2, 1, 0] becomes [-0.2, 1, 0]. Turns about y and z then run the
        // other way, while the one about x stays.
        if (shape["position"] is JsonArray place) place[0] = -place[0]!.GetValue<float>();
        if (shape["rotation"] is JsonArray turn) (turn[1], turn[2]) = (-turn[1]!.GetValue<float>(), -turn[2]!.GetValue<float>());
        // "Hand L" becomes "Hand R"; a bone without that ending keeps its name.
        if (shape["bone"]?.GetValue<string>() is { } bone && bone.EndsWith(" L", StringComparison.Ordinal)) shape["bone"] = bone[..^1] + "R";
    }

    /// <summary>
    /// Parsed anew at each call, so what Shaped changes for one mesh, such as fewer sides, doesn't
    /// reach the next.
    /// </summary>
    static IEnumerable<JsonObject> Plain(string text) => Parse(text)["shapes"]!.AsArray().Select(static s => s!.DeepClone().AsObject());

    internal static JsonNode Parse(string text) =>
        JsonNode.Parse(text, null, new() { CommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true })!;

    static string Text(JsonObject made) => made.ToJsonString();

    static ContentNode Needed(ContentNode node, string name) => node.Get(name) ?? throw node.Fault($"expected \"{name}\"");
}
