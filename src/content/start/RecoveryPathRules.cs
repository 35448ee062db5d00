namespace Client.Content;

/// <summary>How files and modules of the content are named. What doesn't fit is refused with its code.</summary>
public static class RecoveryPathRules {
    const string Lua = ".lua";

    /// <summary>A path below a folder, with "/" between its parts and nothing to spare.</summary>
    public static string NormalizeRelativeFile(string? value) {
        if (string.IsNullOrWhiteSpace(value)) throw new RecoveryPolicyException("empty_recovery_relative_path");
        string path = value.Trim().Replace('\\', '/');
        if (path.StartsWith('/') || PathLooksRooted(path)) throw new RecoveryPolicyException("absolute_recovery_path");
        string[] parts = [.. path.Split('/').Where(static part => part is not ("" or "."))];
        if (parts.Contains("..")) throw new RecoveryPolicyException("recovery_path_traversal");
        return parts.Length == 0 ? throw new RecoveryPolicyException("empty_recovery_relative_path") : string.Join('/', parts);
    }

    /// <summary>Begins with a drive.</summary>
    public static bool PathLooksRooted(string value) => value.Length > 2 && char.IsAsciiLetter(value[0]) && value[1] == ':' && value[2] == '/';

    /// <summary>The name of a script module, as others may write it: with dots, or with the end of the file's name.</summary>
    public static string NormalizeLogicalModule(string? value, bool convertDots, bool removeLuaSuffix) {
        string name = NormalizeRelativeFile(value);
        if (removeLuaSuffix && name.EndsWith(Lua, StringComparison.OrdinalIgnoreCase)) name = name[..^Lua.Length];
        if (convertDots) name = name.Replace('.', '/');
        return name.Length == 0 ? throw new RecoveryPolicyException("empty_logical_module") : name;
    }

    public static void RequireSha256(string? value, string errorCode) {
        if (value?.Length != 64 || !value.All(char.IsAsciiHexDigit)) throw new RecoveryPolicyException(errorCode);
    }

    public static RecoverySourceKind ParseSourceKind(string? value) => RecoveryPlatformParser.Parse<RecoverySourceKind>(value, "unknown_recovery_source_kind");
}
