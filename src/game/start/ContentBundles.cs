using Client.Content;
using Engine;
using Engine.Assets;
using Vexmoor.Runtime.NewRuntimeSystem;

namespace Client.Game;

/// <summary>The bundles that lie in the content folder itself. All others are opened when the game needs them.</summary>
public static class ContentBundles {
    const string BuiltIn = "builtin.bundle";

    static readonly PerRun<Dictionary<string, string>> patched = new(static () => []);      // digests of those that came with a patch, by name

    /// <summary>A patch can bring another one of this name. What is built in is in use before anybody knows of patches.</summary>
    public static bool IsReplaceable(string file) => !file.Contains('/') && file.EndsWith(".bundle", StringComparison.Ordinal) && file != BuiltIn;

    /// <summary>What players do without who have a patch and not the new game, for the operator.</summary>
    public static string Loss(string file) => file != BuiltIn ? ": players need the new game for it"
        : ": the screen of updates stays as it was, and shaders that are new are made when they are first seen";

    /// <summary>Opens those that aren't open.</summary>
    public static void Open() {
        Bundle.OpenBuiltIn();
        if (!Directory.Exists(Folders.Shipped)) return;
        var listed = ContentTree.NamesIn(Folders.Shipped);
        foreach (string file in Directory.EnumerateFiles(Folders.Shipped, "*.bundle").Order(StringComparer.Ordinal))
            if (Path.GetFileName(file) is var name && name != BuiltIn && listed?.Contains(name) != false) Bundle.Open(file);
    }

    /// <summary>Opens the patched ones in the place of the shipped, once it is known which patches may be used.</summary>
    public static void OpenPatched() {
        foreach (string file in Directory.EnumerateFiles(RuntimeConst.PatchPath, "*.bundle").Order(StringComparer.Ordinal)) {
            string name = Path.GetFileName(file), shipped = Path.Combine(Folders.Shipped, name);
            if (!IsReplaceable(name) || !PatchedCache.Instance.IsFilePatched(name)) continue;
            if (File.Exists(shipped)) Bundle.Open(shipped)?.Unload(false);
            string digest = PatchManifestGate.TryGetMember(name, out var member) ? member.Sha256Hex : "";
            if (patched.Value.TryGetValue(name, out string? earlier) && earlier != digest) Bundle.Open(file)?.Unload(false);
            Bundle.Open(file);
            patched.Value[name] = digest;
        }
    }

    /// <summary>Reads them again, after their files were repaired.</summary>
    public static void OpenAnew() {
        foreach (var bundle in Bundle.All.ToArray()) bundle.Unload(false);
        Open();
    }
}
