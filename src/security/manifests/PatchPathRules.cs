using System.Buffers;

namespace Tq5.Security;

/// <summary>Which names files of a patch layer may have, and which belong to the program's own records there.</summary>
public static class PatchPathRules {
    public const string ManifestFileName = "tq5-patch-manifest.json", SignatureFileName = "tq5-patch-manifest.sig";
    public const int MaxPathLength = 512;

    /// <summary>Records of the program, directly in the patch folder.</summary>
    public static readonly IReadOnlySet<string> EngineLocalTopLevel = new HashSet<string>(StringComparer.OrdinalIgnoreCase) {
        "patched.data", "patched.data.tmp", "localPatchMeta.data", "remotePatchMeta.data", "remotePatchMeta.data.temp", "Version.txt", "IsFirstTag.txt", "builtinDynamic.txt", ".download_lock"
    };

    static readonly SearchValues<char> allowed = SearchValues.Create("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789#+-./@_");

    static readonly SearchValues<char> hexDigits = SearchValues.Create("0123456789abcdef"), letters = SearchValues.Create("abcdefghijklmnopqrstuvwxyz_");

    public static bool IsManifestFile(string? path) =>
        string.Equals(path, ManifestFileName, StringComparison.OrdinalIgnoreCase) || string.Equals(path, SignatureFileName, StringComparison.OrdinalIgnoreCase);

    /// <summary>A record of the program, or a file that is still being written.</summary>
    public static bool IsEngineLocal(string? relativePath) {
        if (string.IsNullOrEmpty(relativePath)) return false;
        if (!relativePath.Contains('/') && EngineLocalTopLevel.Contains(relativePath)) return true;
        if (relativePath.EndsWith(".tmp", StringComparison.OrdinalIgnoreCase)) return true;
        if (relativePath.EndsWith(".download", StringComparison.OrdinalIgnoreCase)) return true;
        const string part = ".part";
        int at = relativePath.LastIndexOf(part, StringComparison.OrdinalIgnoreCase);
        return at > 0 && relativePath.AsSpan(at + part.Length) is { Length: > 0 } number && !number.ContainsAnyExceptInRange('0', '9');
    }

    /// <summary>Variants for a language or quality are bundles too: their names are a key, ".bundle", and what they are for.</summary>
    public static bool IsBundle(string? path) {
        const string bundle = ".bundle";
        if (path == null) return false;
        if (path.EndsWith(bundle, StringComparison.OrdinalIgnoreCase)) return true;
        var name = path.AsSpan(path.LastIndexOf('/') + 1);
        int at = name.IndexOf(bundle + ".", StringComparison.OrdinalIgnoreCase);
        return at > 0 && !name[..at].ContainsAnyExcept(hexDigits) && !name[(at + bundle.Length + 1)..].ContainsAnyExcept(letters);
    }

    /// <summary>Everything but bundles may change what the program does, and is hashed at each start.</summary>
    public static bool IsCodeKind(string? path) =>
        !string.IsNullOrEmpty(path) && (!IsBundle(path)
            || path.StartsWith("LuaOverride/", StringComparison.OrdinalIgnoreCase) || path.EndsWith(".lua", StringComparison.OrdinalIgnoreCase));

    /// <summary>Players take a patch with such a file.</summary>
    public static bool IsAllowed(string path) {
        try { ValidateMemberPath(path); } catch (PatchManifestException) { return false; }
        return true;
    }

    /// <summary>Throws for a path that could leave the folder, or that the program's own records have.</summary>
    public static void ValidateMemberPath(string? path) {
        if (string.IsNullOrEmpty(path) || path.Length > MaxPathLength) throw new PatchManifestException(PatchManifestError.MemberPathInvalid, "length");
        if (path.AsSpan().ContainsAnyExcept(allowed)) throw new PatchManifestException(PatchManifestError.MemberPathInvalid, "character in " + path);
        // "." and ".." end so too. Windows drops the dot, so that "Version.txt." would be another name for one of the records.
        foreach (var segment in path.AsSpan().Split('/'))
            if (path.AsSpan(segment) is { IsEmpty: true } or [.., '.'])
                throw new PatchManifestException(PatchManifestError.MemberPathInvalid, "segment in " + path);
        if (IsManifestFile(path) || IsEngineLocal(path)) throw new PatchManifestException(PatchManifestError.MemberReserved, path);
    }
}
