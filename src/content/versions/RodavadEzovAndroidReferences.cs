using Engine;
using Engine.Assets;

namespace Client.Content;

/// <summary>Assets that are part of the program, by the paths that authors know them under.</summary>
public sealed partial class RodavadEzovAndroidReferences : Asset {
    static Dictionary<string, EngineObject?>? byPath;
    static RodavadEzovAndroidReferences? read;

    [Stored] public string[] assetPaths = [];
    [Stored] public EngineObject?[] assets = [];

    /// <summary>None when there is no such path, or another kind of asset. Throws when the program has no such list.</summary>
    public static T? Load<T>(string path) where T : EngineObject {
        if (byPath == null || !read.Alive()) {
            read = BuiltIn<RodavadEzovAndroidReferences>(nameof(RodavadEzovAndroidReferences))
                ?? throw new InvalidOperationException("RodavadEzov Android asset references missing");
            byPath = read.assetPaths.Zip(read.assets).ToDictionary(static entry => entry.First, static entry => entry.Second, StringComparer.OrdinalIgnoreCase);
        }
        return byPath.GetValueOrDefault(path) as T;
    }
}
