using System.Numerics;
using Engine;

namespace Builder;

/// <summary>Which objects of a scene its own scripts say the names of: they look for these while the game runs.</summary>
static class SaidNames {
    /// <summary>Their module counts, and what it needs of those in the same folder.</summary>
    public static HashSet<string> Of(Source file, ContentNode scene) {
        var objects = Placed.Shown(Ground.Needed(scene, "objects").List, Matrix4x4.Identity).Select(static o => o.Object).ToList();
        var modules = new Queue<string>(objects.SelectMany(static o => o.Get("components")?.List ?? [])
            .Select(static c => c.Get("module")).Where(static m => m is { IsText: true }).Select(static m => m!.Text));
        var (known, said) = (new HashSet<string>(), new List<AskedName>());
        while (modules.TryDequeue(out string? module)) {
            if (!known.Add(module) || file.Open($"scripts/{module.Replace('.', '/')}.lua") is not { } script) continue;
            foreach (var name in new ScriptWords(System.Text.Encoding.UTF8.GetString(script)).Names()) {
                said.Add(name);
                if (name.For == Asked.Script && FolderOf(name.Text) == FolderOf(module)) modules.Enqueue(name.Text);
            }
        }
        return said.Count == 0 ? [] : [.. objects.Select(static o => o.Get("name")?.Text ?? "").Where(name => said.Exists(s => Says(s, name)))];
    }

    static string FolderOf(string module) => module[..(module.LastIndexOf('.') + 1)];

    static bool Says(AskedName said, string name) =>
        said.GoesOn ? said.Text.Length > 0 && name.StartsWith(said.Text, StringComparison.Ordinal) && name.EndsWith(said.Ending, StringComparison.Ordinal)
            : name.Length > 0 && said.Text.Split('/').Contains(name);
}
