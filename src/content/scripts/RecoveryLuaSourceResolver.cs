using System.Diagnostics.CodeAnalysis;
using Tq5.Security;

namespace Client.Content;

/// <summary>Finds the modules of a compatibility manifest, and hands out only what has the digest that it names.</summary>
public sealed class RecoveryLuaSourceResolver {
    const string Payloads = "LuaPayload/";

    readonly Dictionary<string, RecoveryLuaModuleRecord>
        _modules = new(StringComparer.OrdinalIgnoreCase), _uniqueBasenameAliases = new(StringComparer.OrdinalIgnoreCase);
    readonly HashSet<string> _ambiguousBasenameAliases = new(StringComparer.OrdinalIgnoreCase);
    readonly IRecoveryContentReader _contentReader;

    public RecoveryLuaSourceResolver(RecoveryCompatibilityManifest manifest, IRecoveryContentReader contentReader) {
        ArgumentNullException.ThrowIfNull(manifest);
        ArgumentNullException.ThrowIfNull(contentReader);
        manifest.Validate();
        if (manifest.build_variant != nameof(HybridRecoveryBuildVariant.ReconstructedPayload))
            throw new RecoveryPolicyException("resolver_variant_not_reconstructed");
        _contentReader = contentReader;
        foreach (var module in manifest.modules!) _modules.Add(module!.logical_module!, module);
        foreach (var same in _modules.Values.GroupBy(static module => module.logical_module!.Split('/')[^1], StringComparer.OrdinalIgnoreCase)) {
            if (_modules.ContainsKey(same.Key)) continue;
            if (same.Count() == 1) _uniqueBasenameAliases.Add(same.Key, same.First()); else _ambiguousBasenameAliases.Add(same.Key);
        }
    }

    /// <summary>What a standard compiled script of Lua 5.4 begins with, but for the first byte, which is 0x1B there.</summary>
    public static ReadOnlySpan<byte> CustomHeader => [
        0x1E, (byte)'L', (byte)'u', (byte)'a', 0x54, 0x00, 0x19, 0x93, 0x0D, 0x0A, 0x1A, 0x0A, 0x04, 0x08, 0x08,
        0x78, 0x56, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0x28, 0x77, 0x40
    ];

    /// <summary>A module comes from here, or from nowhere.</summary>
    public bool RecoveredFallbackAllowed => false;

    /// <summary>Who delivered the last module.</summary>
    public RecoverySourceKind? LastSelectedProvider { get; private set; }

    /// <summary>Names are given as scripts write them: with dots or slashes, with ".lua" or without, or only the last part where that is unique.</summary>
    public bool TryResolve(string requestedModule, [NotNullWhen(true)] out RecoveryLuaResolution? resolution, out string? error) {
        (LastSelectedProvider, resolution, error) = (null, null, null);
        try {
            string name = RecoveryPathRules.NormalizeLogicalModule(requestedModule, convertDots: true, removeLuaSuffix: true);
            if (!_modules.TryGetValue(name, out var module) && !_uniqueBasenameAliases.TryGetValue(name, out module))
                throw new RecoveryPolicyException(
                    _ambiguousBasenameAliases.Contains(name) ? "ambiguous_reconstructed_module_alias" : "reconstructed_module_not_admitted");
            string path = Payloads + RecoveryPathRules.NormalizeRelativeFile(module.payload_relative_path);
            resolution = new(module, _contentReader.GetPhysicalPath(Existing(path)), path, ReadChecked(module, path));
            LastSelectedProvider = resolution.Provider;
        } catch (RecoveryPolicyException e) { error = e.Code; }
        return resolution != null;
    }

    string Existing(string path) => _contentReader.Exists(path) ? path : throw new RecoveryPolicyException("reconstructed_payload_missing");

    byte[] ReadChecked(RecoveryLuaModuleRecord module, string path) {
        if (_contentReader.GetLength(path) != module.payload_size) throw new RecoveryPolicyException("reconstructed_payload_length_mismatch");
        byte[] payload = _contentReader.ReadAllBytes(path);
        if (payload.Length <= CustomHeader.Length || !payload.AsSpan().StartsWith(CustomHeader))
            throw new RecoveryPolicyException("reconstructed_payload_static_format_invalid");
        return Sha256Util.ToHex(Sha256Util.Hash(payload)) == module.payload_sha256
            ? payload : throw new RecoveryPolicyException("reconstructed_payload_hash_mismatch");
    }
}
