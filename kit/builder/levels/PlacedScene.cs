using System.Numerics;
using System.Text.Json;
using System.Text.Json.Nodes;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Colour = Engine.Maths.Colour;

namespace Builder;

/// <summary>
/// A scene as a part of a larger world, where it looks and does as it does alone: what only stands there becomes static pieces, and an object template
/// holds what lives, shines or can be walked into. The object "Stage" is left out; it has what one needs to look at the scene alone, such as a camera and
/// the ground.
/// </summary>
sealed class PlacedScene {
    /// <summary>The name of the object that a scene has only for itself.</summary>
    public const string Stage = "Stage";

    const float StoredShare = 0.7f;                     // stored light reaches farther, and is less bright close by

    static readonly JsonDocumentOptions comments = new() { CommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true };

    public List<ScenePiece> Pieces { get; } = [];

    /// <summary>The text of the template; none when nothing is left for it.</summary>
    public byte[]? Template { get; }

    /// <summary>Where the objects of the template are.</summary>
    public List<Vector3> Places { get; } = [];

    readonly IReadOnlySet<string>? said;

    /// <summary>
    /// With a list for lamps their light is stored, and from then on only shines on what has no stored light. Scripts find the objects whose names they say;
    /// none are given where there are no objects, but only pieces.
    /// </summary>
    public PlacedScene(
        string path, byte[] text, string name, Vector3 position, float turn, List<Lamp>? lamps = null, IReadOnlySet<string>? said = null) {
        this.said = said;
        var from = ContentNode.Read(path, text);
        var objects = JsonNode.Parse(text, documentOptions: comments)!["objects"]!.AsArray();
        var rotation = Quaternion.Euler(0, turn, 0);
        if (lamps != null) TakeLamps(Ground.Needed(from, "objects").List, objects, Matrix4.Pose(position, rotation, Vector3.One), lamps);
        TakePieces(Ground.Needed(from, "objects").List, objects, position, rotation, Vector3.One);
        if (objects.Count == 0) return;
        Template = JsonSerializer.SerializeToUtf8Bytes(new JsonObject {
            ["name"] = name, ["position"] = new JsonArray(position.X, position.Y, position.Z), ["rotation"] = new JsonArray(0, turn, 0),
            ["components"] = new JsonArray(new JsonObject { ["type"] = "LevelStreamingSector" }), ["children"] = objects.DeepClone()
        });
    }

    static void TakeLamps(List<ContentNode> from, JsonArray objects, Matrix4 place, List<Lamp> lamps) {
        for (int i = 0; i < from.Count; i++) {
            var node = from[i];
            if (node.Get("name")?.Text == Stage) continue;
            var at = Placed.PoseOf(node, place);
            var components = node.Get("components")?.List ?? [];
            for (int c = 0; c < components.Count; c++) {
                if (Lamp.Of(components[c], at) is not { } lamp) continue;
                lamps.Add(lamp with { Light = lamp.Light * StoredShare, Range = lamp.Range * 1.5f });
                objects[i]!["components"]![c]!["bake"] = new JsonObject { ["kind"] = nameof(BakeKind.Baked), ["isBaked"] = true };
            }
            if (node.Get("children") is { } children) TakeLamps(children.List, objects[i]!["children"]!.AsArray(), at, lamps);
        }
    }

    // Takes them out of the text, with objects that are empty then.
    void TakePieces(List<ContentNode> from, JsonArray objects, Vector3 position, Quaternion rotation, Vector3 scale) {
        for (int i = from.Count - 1; i >= 0; i--) {
            var (node, left) = (from[i], objects[i]!.AsObject());
            if (node.Get("name")?.Text == Stage) { objects.RemoveAt(i); continue; }
            var (place, turn, larger) = Placed.PoseOf(node);
            bool isSkewed = turn != Quaternion.Identity && (scale.X != scale.Y || scale.Y != scale.Z);
            if (isSkewed || IsAlive(node, scale * larger)) {
                var above = Matrix4x4.CreateScale(scale) * Matrix4x4.CreateFromQuaternion(rotation) * Matrix4x4.CreateTranslation(position);
                Places.AddRange(Placed.Shown([node], above).Select(static shown => shown.Pose.Translation));
                continue;
            }
            var (at, turned, size) = (position + rotation.Turn(place * scale), rotation * turn, scale * larger);
            var components = node.Get("components")?.List ?? [];
            var spin = components.Find(static c => c.Get("type")?.Text == "Spin");
            bool isSolid = components.Exists(static c => c.Get("type")?.Text.EndsWith("Collider", StringComparison.Ordinal) == true);
            for (int c = components.Count - 1; c >= 0; c--) {
                if (components[c] == spin) left["components"]!.AsArray().RemoveAt(c);
                if (components[c].Get("type")?.Text != nameof(MeshRenderer)) continue;
                Pieces.Add(new(components[c].Get("mesh")!, MaterialsOf(components[c]), at, turned, size,
                    Shadows: components[c].Get("shadows")?.Enum<ShadowMode>() ?? ShadowMode.On, Spin: spin, IsSolid: isSolid));
                left["components"]!.AsArray().RemoveAt(c);
            }
            if (node.Get("children") is { } children) TakePieces(children.List, left["children"]!.AsArray(), at, turned, size);
            if (left["components"] is not JsonArray { Count: > 0 } && left["children"] is not JsonArray { Count: > 0 }) objects.RemoveAt(i);
        }
    }

    // Scripts find what has a tag, an id or a name that they say, and other components may move it. Of the rest a piece is only what it can be wholly.
    bool IsAlive(ContentNode node, Vector3 size) {
        if (node.Get("tag") != null || node.Get("id") != null || node.Get("active")?.Bool == false) return true;
        if (said?.Contains(node.Get("name")?.Text ?? "") == true) return true;
        var components = node.Get("components")?.List ?? [];
        bool turns = components.Exists(static c => c.Get("type")?.Text == "Spin");
        if (turns && (components.Count > 2 || node.Get("children") != null || size != Vector3.One)) return true;
        return !components.TrueForAll(c => c.Get("type")?.Text switch {
            nameof(MeshRenderer) => CanBePiece(c),
            "Spin" or nameof(Light) or "BoxCollider" or "SphereCollider" or "CapsuleCollider" or "MeshCollider" => true,
            _ => false
        });
    }

    bool CanBePiece(ContentNode renderer) =>
        renderer.Get("enabled")?.Bool != false && renderer.Get("mesh") is { } mesh
        && (said == null || mesh.Text.EndsWith(".mesh.json", StringComparison.Ordinal)
            && MaterialsOf(renderer).TrueForAll(static m => m.Text.EndsWith(".json", StringComparison.Ordinal)))
        && renderer.Members.TrueForAll(static m => m.Name is "type" or "enabled" or "mesh" or "material" or "materials" or "shadows");

    static List<ContentNode> MaterialsOf(ContentNode renderer) =>
        renderer.Get("materials")?.List ?? (renderer.Get("material") is { } one ? [one] : []);
}
