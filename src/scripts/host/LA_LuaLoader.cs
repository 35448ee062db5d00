/*
 * Serves module source in two forms. Lua_loader is what the state calls: it hands out a view of
 * unmanaged memory, which UnloadLuaData must give back afterwards. The Loader functions return
 * managed bytes instead and keep them in a cache that the state's own loading doesn't touch.
 */
using Client.Scripts;
using Engine;
using Vexmoor.Base;

namespace Client.Scripts;

/// <summary>Finds the modules that scripts require. Their source goes to Lua in place; tools get it as bytes, cached.</summary>
public class LA_LuaLoader {
    public static string Brisk_LuaCodeRootPath = "Assets/Dependency/Brisk/Resources";

    /// <summary>
    /// Keyed by the bare file name, so modules of the same name in different folders share an
    /// entry. A failed load is kept as null too, and isn't tried again until its entry is removed.
    /// </summary>
    static readonly Dictionary<string, byte[]?> m_kLuaFileCachMap = [];

    public static UnmanagedDataView Lua_loader(ref string name) {
        var view = ScriptSource.LoadLuaFromFile(name);
        if (!view.IsNull()) return view;
        Log.Error("Can't Load Lua File: " + name + ScriptSource.HintFor(name));
        return UnmanagedDataView.NullValue;
    }

    /// <summary>Gives the memory of a module back.</summary>
    public static void UnloadLuaData(ref UnmanagedDataView view) => ScriptSource.ReleaseUnmanagedView.Tell(new(view.pointer, view.length));

    public static byte[]? Loader_Lua(ref string filePath) => Loader_FromAssetBundle(ref filePath);

    /// <summary>
    /// Cuts the caller's own variable down to the cache key: "ui.shop.lua" becomes "ui.shop",
    /// "ui/shop", then "shop".
    /// </summary>
    public static byte[]? Loader_FromAssetBundle(ref string fileName) {
        // Twice, since taking one out can leave another.
        for (int i = 0; i < 2 && fileName.EndsWith(".lua", StringComparison.Ordinal); i++) fileName = fileName.Replace(".lua", "");
        fileName = fileName.Replace('.', '/');
        if (fileName.StartsWith('/')) fileName = "Lua" + fileName;
        fileName = fileName[(fileName.LastIndexOf('/') + 1)..];
        if (fileName.Contains("emmy_core")) return null;
        if (!m_kLuaFileCachMap.TryGetValue(fileName, out byte[]? bytes))
            m_kLuaFileCachMap[fileName] = bytes = ScriptSource.LoadLuaBytesFromFile(fileName);
        return bytes;
    }

    public static byte[]? Loader_FromResource(ref string filePath) => null;

    /// <summary>
    /// Needs the key as stored: "shop" works, "ui.shop" removes nothing.
    /// </summary>
    public static void RemoveLuaFileCache(string fileName) => m_kLuaFileCachMap.Remove(fileName);

    public static void RemoveAllLuaFileCache() => m_kLuaFileCachMap.Clear();
}
