using System.Diagnostics.CodeAnalysis;
using Engine;

namespace Client.Content;

/// <summary>The scripts, and the small files that go with them: the folder "Recovery" of the content.</summary>
public static class RecoveryLuaRuntimeContext {
    const string Payloads = "LuaPayload";

    static readonly Lock s_lock = new();
    static string? s_root;
    static Dictionary<string, string>? s_modules;       // by name, and by last part of the name where that is unique

    /// <summary>Takes the scripts of a staged root, if it has any, else the shipped ones.</summary>
    public static void Initialize(string? contentRoot = null) {
        lock (s_lock) {
            string shipped = Path.Combine(Folders.Shipped, "Recovery");
            s_root = contentRoot != null && Directory.Exists(Path.Combine(contentRoot, Payloads)) ? contentRoot : shipped;
            s_modules = FindModules(Path.Combine(s_root, Payloads));
        }
    }

    /// <summary>Names are given as scripts write them: parts between dots or slashes, in any letter case, with ".lua" or without.</summary>
    public static bool TryResolve(string requestedModule, [NotNullWhen(true)] out RecoveryLuaResolution? resolution, out string? error) {
        if (s_modules == null) Initialize();
        string name = requestedModule.Trim().Replace('\\', '/');
        if (name.EndsWith(".lua", StringComparison.OrdinalIgnoreCase)) name = name[..^4];
        name = name.Replace('.', '/');
        string? path = s_modules!.GetValueOrDefault(name);
        resolution = string.IsNullOrEmpty(path) ? null : new(path[..^4], Path.Combine(s_root!, Payloads, path), $"{Payloads}/{path}");
        error = path == null ? "reconstructed_module_not_admitted" : path.Length == 0 ? "ambiguous_reconstructed_module_alias" : null;
        return resolution != null;
    }

    /// <summary>A file below "Protocol/" or "Config/".</summary>
    public static bool TryReadContent(string logicalPath, [NotNullWhen(true)] out byte[]? bytes, out string? error) {
        if (s_root == null) Initialize();
        bytes = null;
        string path = logicalPath.Replace('\\', '/');
        if (path.Split('/').Contains("..")) error = "recovery_path_traversal";
        else if (!path.StartsWith("Protocol/", StringComparison.Ordinal) && !path.StartsWith("Config/", StringComparison.Ordinal)) error = "recovery_runtime_content_kind_unsupported";
        else if (!File.Exists(Path.Combine(s_root!, path))) error = "recovery_runtime_content_missing";
        else {
            bytes = File.ReadAllBytes(Path.Combine(s_root!, path));
            error = null;
        }
        return bytes != null;
    }

    static Dictionary<string, string> FindModules(string folder) {
        var modules = new Dictionary<string, string>(StringComparer.OrdinalIgnoreCase);
        if (!Directory.Exists(folder)) return modules;
        var files = Directory.EnumerateFiles(folder, "*.lua", SearchOption.AllDirectories).Select(f => Path.GetRelativePath(folder, f).Replace('\\', '/')).Order(StringComparer.Ordinal).ToList();
        foreach (string file in files) modules[file[..^4]] = file;
        foreach (var same in files.GroupBy(static f => Path.GetFileNameWithoutExtension(f), StringComparer.OrdinalIgnoreCase))
            modules.TryAdd(same.Key, same.Count() == 1 ? same.First() : "");
        return modules;
    }
}
