/*
 * Splits one file into a JSON text for each entry of "assets". Import checks the required parts
 * through the file's node, then parses the text again into a tree whose members it can copy. What
 * it merges goes back to the source as a file beside this one.
 */
using System.Text.Json;
using System.Text.Json.Nodes;
using Engine;

namespace Builder;

/// <summary>Several data assets of one class in one file: what they have in common, then each with what it has of its own.</summary>
sealed class AssetsImporter : IImporter {
    internal static readonly string[] Names = ["type", "common", "assets"];

    public int Version => 1;
    public bool Takes(string path) => path.EndsWith(".assets.json", StringComparison.Ordinal);

    public void Import(Source file) {
        file.Node.Allow(Names);
        var type = file.Node.Get("type") ?? throw file.Node.Fault("expected the \"type\" of its assets");
        if (file.Node.Get("assets") == null) throw file.Node.Fault("expected \"assets\": each with its name and its members");
        var options = new JsonDocumentOptions { CommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true };
        var all = JsonNode.Parse(file.Text, documentOptions: options)!;
        foreach (var (name, own) in all["assets"]!.AsObject()) {
            var made = new JsonObject { ["type"] = type.Text };
            // The asset's own members come last and replace common ones whole, nested objects too:
            // common a=1, b=2 with own b=3 gives a=1, b=3.
            foreach (var part in (JsonObject?[])[all["common"]?.AsObject(), own!.AsObject()])
                foreach (var (member, value) in part ?? []) made[member] = value?.DeepClone();
            file.AddText($"{Path.GetDirectoryName(file.Path)}/{name}.json", made.ToJsonString());
        }
    }
}
