using System.Numerics;
using System.Text;
using System.Text.Json.Nodes;
using Engine;
using Engine.Maths;
using Format;
using Vexmoor.DOTSAnimation;

namespace Builder;

/// <summary>Bones and other nodes of a figure, written as the children of an object: names, positions, and what hangs below.</summary>
sealed class Skeleton {
    readonly record struct Node(string Name, Vector3 Place, int Parent, bool IsAnchor);

    readonly JsonArray nodes;
    readonly List<Node> all = [];

    public Skeleton(Source file, ContentNode path) : this(file.Open(path.Text) ?? throw path.Fault($"there is no \"{path.Text}\"")) { }

    public Skeleton(byte[] text) {
        nodes = PartImporter.Parse(Encoding.UTF8.GetString(text))["children"]!.AsArray();
        foreach (var node in nodes) Add(node!.AsObject(), -1, default);
    }

    /// <summary>All nodes; each has its name as its id.</summary>
    public IEnumerable<string> Ids => all.Select(static b => IdOf(b.Name));

    public IEnumerable<JsonNode> Children() => nodes.Select(static n => n!.DeepClone());

    /// <summary>The bones that meshes follow, the same for all parts: so these share their matrices.</summary>
    public JsonObject ToSkin() => new() {
        ["bones"] = new JsonArray([.. Bones.Select(static b => new JsonObject { ["name"] = b.Name, ["position"] = Numbers(b.Place) })])
    };

    // ---- where jobs move the bones, and no objects stand for them ----

    public IEnumerable<string> AnchorIds => all.Where(static b => b.IsAnchor).Select(static b => IdOf(b.Name));

    /// <summary>The nodes that things hang on, side by side.</summary>
    public IEnumerable<JsonNode> Anchors() => all.Where(static b => b.IsAnchor).Select(static b => new JsonObject { ["id"] = IdOf(b.Name), ["name"] = b.Name, ["position"] = Numbers(b.Place) });

    /// <summary>The bones as jobs read them, in the order of the meshes. A figure also has the nodes that follow them, what it wears hasn't.</summary>
    public byte[] ToFile(bool hasAnchors) {
        List<Node> bones = [.. Bones, .. hasAnchors ? all.Where(static b => b.IsAnchor && b.Parent >= 0) : []];
        int Place(int node) => node < 0 ? -1 : bones.IndexOf(all[node]);
        Vector3 Above(Node bone) => bone.Parent < 0 ? default : all[bone.Parent].Place;
        var numbers = Enumerable.Range(0, bones.Count);
        return DataFileWriter.Write(new Format.Skeleton.Source {
            boneNames = [.. bones.Select(static b => b.Name)], parentboneIDs = [.. bones.Select(b => Place(b.Parent))],
            bindPose = [.. bones.Select(static b => At(-b.Place))], initLocalMatrix = [.. bones.Select(b => At(b.Place - Above(b)))],
            bindPointIDs = [.. numbers.Where(i => bones[i].IsAnchor)], BoneUpdateOrder = [.. numbers],
            BoneNameOrder = [.. numbers.Order(Comparer<int>.Create((a, b) => AnimationBindings.CompareNames(bones[a].Name, bones[b].Name)))]
        });
    }

    IEnumerable<Node> Bones => all.Where(static b => !b.IsAnchor);

    void Add(JsonObject node, int parent, Vector3 place) {
        string name = node["name"]!.GetValue<string>();
        if (node["position"] is JsonArray at) place += new Vector3(at[0]!.GetValue<float>(), at[1]!.GetValue<float>(), at[2]!.GetValue<float>());
        all.Add(new(name, place, parent, IsAnchor(name)));
        node["id"] = IdOf(name);
        int own = all.Count - 1;
        foreach (var child in node["children"]?.AsArray() ?? []) Add(child!.AsObject(), own, place);
    }

    static Matrix4 At(Vector3 place) => Matrix4.Pose(place, Quaternion.Identity, Vector3.One);
    static JsonArray Numbers(Vector3 place) => [place.X, place.Y, place.Z];
    static string IdOf(string name) => name.Replace(' ', '-');

    // Things hang on them, but no mesh bends with them.
    static bool IsAnchor(string name) => name.Length > 1 && name[0] == 'D' && char.IsUpper(name[1]) || name is "HUDRoot" or "HeadTop" or "HUDDamage" || name.StartsWith("Special", StringComparison.Ordinal);
}
