using System.Text;
using System.Text.Json.Nodes;
using Engine;

namespace Builder;

/// <summary>Bones and other nodes of a figure, written as the children of an object: names, positions, and what hangs below.</summary>
sealed class Skeleton {
    readonly JsonArray nodes;
    readonly List<(string Name, float X, float Y, float Z)> bones = [];

    public Skeleton(Source file, ContentNode path) {
        byte[] text = file.Open(path.Text) ?? throw path.Fault($"there is no \"{path.Text}\"");
        nodes = PartImporter.Parse(Encoding.UTF8.GetString(text))["children"]!.AsArray();
        foreach (var node in nodes) Add(node!.AsObject(), 0, 0, 0);
    }

    /// <summary>All nodes; each has its name as its id.</summary>
    public IEnumerable<string> Ids => bones.Select(static b => IdOf(b.Name));

    public IEnumerable<JsonNode> Children() => nodes.Select(static n => n!.DeepClone());

    /// <summary>The bones that meshes follow, the same for all parts: so these share their matrices.</summary>
    public JsonObject ToSkin() => new() {
        ["bones"] = new JsonArray([.. bones.Where(static b => !IsAnchor(b.Name)).Select(static b => new JsonObject { ["name"] = b.Name, ["position"] = new JsonArray(b.X, b.Y, b.Z) })])
    };

    void Add(JsonObject node, float x, float y, float z) {
        string name = node["name"]!.GetValue<string>();
        if (node["position"] is JsonArray at) (x, y, z) = (x + at[0]!.GetValue<float>(), y + at[1]!.GetValue<float>(), z + at[2]!.GetValue<float>());
        bones.Add((name, x, y, z));
        node["id"] = IdOf(name);
        foreach (var child in node["children"]?.AsArray() ?? []) Add(child!.AsObject(), x, y, z);
    }

    static string IdOf(string name) => name.Replace(' ', '-');

    // Things hang on them, but no mesh bends with them.
    static bool IsAnchor(string name) => name.Length > 1 && name[0] == 'D' && char.IsUpper(name[1]) || name is "HUDRoot" or "HeadTop" or "HUDDamage" || name.StartsWith("Special", StringComparison.Ordinal);
}
