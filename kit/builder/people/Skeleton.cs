using System.Numerics;
using System.Text;
using System.Text.Json.Nodes;
using Engine;
using Engine.Maths;
using Engine.Motion;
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
    public IEnumerable<JsonNode> Anchors() =>
        all.Where(static b => b.IsAnchor).Select(static b =>
            new JsonObject { ["id"] = IdOf(b.Name), ["name"] = b.Name, ["position"] = Numbers(b.Place) });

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

    /// <summary>What the bones of <see cref="ToSkin"/> do to a mesh at a share of some clips. Of several that move a bone the last one counts.</summary>
    public unsafe Matrix4[] Pose(List<MotionData> clips, double share) {
        var places = new Matrix4[all.Count];
        var paths = new string[all.Count];
        for (int i = 0; i < all.Count; i++) {
            var (name, place, parent, _) = all[i];
            paths[i] = parent < 0 ? name : $"{paths[parent]}/{name}";
            var (at, turn, size) = (parent < 0 ? place : place - all[parent].Place, Quaternion.Identity, Vector3.One);
            foreach (var clip in clips) {
                int target = Array.FindIndex(clip.Targets, t => t.Path == paths[i]);
                if (target < 0) continue;
                var t = clip.Targets[target];
                var (before, after, part) = clip.At(share * clip.Duration);
                Vector3 Vector(int from, Vector3 still, Vector3 otherwise) =>
                    from == ClipTarget.Absent ? otherwise
                    : from == ClipTarget.Fixed ? still
                    : MotionData.Vector((byte*)before + from, (byte*)after + from, part);
                turn = t.Rotation == ClipTarget.Absent ? turn
                    : t.Rotation == ClipTarget.Fixed ? t.FixedRotation
                    : MotionData.Turn((byte*)before + t.Rotation, (byte*)after + t.Rotation, part);
                (at, size) = (Vector(t.Position, t.FixedPosition, at), Vector(t.Scale, t.FixedScale, size));
            }
            places[i] = Matrix4.Pose(at, turn, size);
            if (parent >= 0) places[i] = places[parent] * places[i];
        }
        return [.. all.Select((bone, i) => (bone, Place: places[i] * At(-bone.Place))).Where(static b => !b.bone.IsAnchor).Select(static b => b.Place)];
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
    static bool IsAnchor(string name) =>
        name.Length > 1 && name[0] == 'D' && char.IsUpper(name[1]) || name is "HUDRoot" or "HeadTop" or "HUDDamage"
        || name.StartsWith("Special", StringComparison.Ordinal);
}
