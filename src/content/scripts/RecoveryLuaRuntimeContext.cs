using System.Diagnostics.CodeAnalysis;
using Engine;

namespace Client.Content;

/// <summary>The scripts, and the small files that go with them: the folder "Recovery" of the content.</summary>
public static class RecoveryLuaRuntimeContext {
    const string Payloads = "LuaPayload";

    static volatile Found? s_found;

    /// <summary>Modules by name, and by last part of the name where that is unique.</summary>
    sealed record Found(AppOptions Run, string Root, Dictionary<string, string> Modules);

    static Found Current => s_found is { } known && known.Run == App.Options ? known : Find(null);

    /// <summary>Takes the scripts of a staged root, or the shipped ones.</summary>
    public static void Initialize(string? contentRoot = null) => Find(contentRoot);

    static Found Find(string? contentRoot) {
        string root = contentRoot ?? Path.Combine(Folders.Shipped, "Recovery");
        return s_found = new(App.Options, root, FindModules(Path.Combine(root, Payloads)));
    }

    /// <summary>Names are given as scripts write them: parts between dots or slashes, in any letter case, with ".lua" or without.</summary>
    public static bool TryResolve(string requestedModule, [NotNullWhen(true)] out RecoveryLuaResolution? resolution, out string? error) {
        var found = Current;
        string name = requestedModule.Trim().Replace('\\', '/');
        if (name.EndsWith(".lua", StringComparison.OrdinalIgnoreCase)) name = name[..^4];
        name = name.Replace('.', '/');
        string? path = found.Modules.GetValueOrDefault(name);
        resolution = string.IsNullOrEmpty(path) ? null : new(path[..^4], Path.Combine(found.Root, Payloads, path), $"{Payloads}/{path}");
        error = path == null ? "reconstructed_module_not_admitted" : path.Length == 0 ? "ambiguous_reconstructed_module_alias" : null;
        return resolution != null;
    }

    /// <summary>A file below "Protocol/" or "Config/".</summary>
    public static bool TryReadContent(string logicalPath, [NotNullWhen(true)] out byte[]? bytes, out string? error) {
        string root = Current.Root;
        bytes = null;
        string path = logicalPath.Replace('\\', '/');
        if (path.Split('/').Contains("..")) error = "recovery_path_traversal";
        else if (!path.StartsWith("Protocol/", StringComparison.Ordinal) && !path.StartsWith("Config/", StringComparison.Ordinal)) error = "recovery_runtime_content_kind_unsupported";
        else if (!File.Exists(Path.Combine(root, path))) error = "recovery_runtime_content_missing";
        else {
            bytes = File.ReadAllBytes(Path.Combine(root, path));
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
