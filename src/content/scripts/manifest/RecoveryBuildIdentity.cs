using System.Text;
using Tq5.Security;

namespace Client.Content;

/// <summary>One digest for everything in a compatibility manifest that decides whether scripts fit the program.</summary>
public static class RecoveryBuildIdentity {
    public static string Compute(RecoveryCompatibilityManifest manifest) {
        ArgumentNullException.ThrowIfNull(manifest);
        bool isLegacy = manifest.schema_version == 3;
        var all = new MemoryStream();
        using var writer = new BinaryWriter(all);
        writer.Write(isLegacy ? "TQ5RECOVERYBUILD1\0"u8 : "TQ5RECOVERYBUILD2\0"u8);
        Write(manifest.build_variant, manifest.lua_source_kind);
        if (!isLegacy) Write(manifest.build_target, manifest.cpu_abi, manifest.scripting_backend, manifest.application_identifier);
        Write(
            manifest.compiler_evidence_id, manifest.approved_player_lua_sha256,
            manifest.release_config_evidence_sha256, manifest.release_config_overlay_membership_sha256);
        var modules = (manifest.modules ?? []).OfType<RecoveryLuaModuleRecord>();
        foreach (var module in modules.OrderBy(static module => module.logical_module, StringComparer.Ordinal))
            Write(
                module.logical_module, module.source_sha256, module.payload_sha256, module.compiler_evidence_id,
                module.selected_provider, module.source_authority, module.source_evidence_id);
        return Sha256Util.ToHex(Sha256Util.Hash(all.ToArray()));

        void Write(params ReadOnlySpan<string?> texts) {
            foreach (string? text in texts) {
                byte[] bytes = Encoding.UTF8.GetBytes(text ?? "");
                writer.Write(bytes.Length);
                writer.Write(bytes);
            }
        }
    }
}
