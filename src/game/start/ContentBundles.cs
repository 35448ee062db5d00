using Engine;
using Engine.Assets;

namespace Client.Game;

/// <summary>The bundles that lie in the content folder itself. All others are opened when the game needs them.</summary>
public static class ContentBundles {
    /// <summary>Opens those that aren't open.</summary>
    public static void Open() {
        Bundle.OpenBuiltIn();
        if (!Directory.Exists(Folders.Shipped)) return;
        foreach (string file in Directory.EnumerateFiles(Folders.Shipped, "*.bundle").Order(StringComparer.Ordinal))
            if (Path.GetFileName(file) != "builtin.bundle") Bundle.Open(file);
    }

    /// <summary>Reads them again, after their files were repaired.</summary>
    public static void OpenAnew() {
        foreach (var bundle in Bundle.All.ToArray()) bundle.Unload(false);
        Open();
    }
}
