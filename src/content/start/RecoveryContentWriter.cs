/*
 * Builds a chain of digests over compiled scripts. Each payload's digest goes into the manifest,
 * the manifest also carries an identity computed from itself, and the digests of the saved
 * manifest and identity files go into two descriptors. Each list is therefore saved only after
 * what it vouches for, and RecoveryContentRoot.TryOpen later follows the descriptors back to those
 * two files.
 */
using System.Text;
using Engine;
using Tq5.Security;

namespace Client.Content;

/// <summary>Writes compiled scripts into a content, with the lists that bind them to the program: whatever is changed afterwards is refused.</summary>
public static class RecoveryContentWriter {
    const string Compiler = "lua-5.4", Provider = nameof(RecoverySourceKind.ReconstructedPayload), Suffix = ".lua";

    /// <summary>Into the folder "Recovery" of a content. Scripts go by their paths below "scripts", with ".lua".</summary>
    public static void Write(string recovery, string application, IEnumerable<(string Path, byte[] Source, byte[] Payload)> scripts) {
        var manifest = new RecoveryCompatibilityManifest {
            schema_version = 4, build_variant = Provider, lua_source_kind = Provider,
            build_target = nameof(RecoveryBuildTarget.WindowsStandalone), cpu_abi = nameof(RecoveryCpuAbi.WindowsX86_64),
            scripting_backend = nameof(RecoveryScriptingBackend.ManagedJit),
            application_identifier = application, compiler_kind = "reconstructed_compatible", compiler_evidence_id = Compiler,
            approved_player_lua_sha256 = PlayerLua.Sha256, modules = []
        };
        // Ordinal order makes the manifest the same whatever order the scripts come in and
        // whatever the culture is.
        foreach (var (path, source, payload) in scripts.OrderBy(static script => script.Path, StringComparer.Ordinal)) {
            // Drops the last four characters, so paths must end in ".lua": "ui/main.lua" becomes
            // module "ui/main" and, below, chunk "ui.main".
            string module = path[..^Suffix.Length], file = Path.Combine(recovery, RecoveryContentLayout.Payloads, path);
            Directory.CreateDirectory(Path.GetDirectoryName(file)!);
            File.WriteAllBytes(file, payload);
            manifest.modules.Add(new() {
                logical_module = module, compiler_evidence_id = Compiler,
                source_authority = "CurrentProject", source_relative_path = "scripts/" + path, source_sha256 = Digest(source),
                payload_relative_path = path, payload_size = payload.Length, payload_sha256 = Digest(payload),
                chunk_name = module.Replace('/', '.'), selected_provider = Provider, status = "compiled"
            });
        }
        manifest.Validate();                            // or the game refuses all scripts
        // Computed once all modules are in, and before saving, because the saved manifest contains
        // it.
        manifest.compiled_identity_sha256 = RecoveryBuildIdentity.Compute(manifest);
        // Save returns the digest of the very bytes it wrote. Formatting the text again later,
        // even only its blanks, would no longer match.
        string list = Save(recovery, RecoveryContentLayout.Manifest, Json.Write(manifest, indented: true));
        string identity = Save(recovery, RecoveryContentLayout.Identity, $$"""{ "identity": "{{manifest.compiled_identity_sha256}}" }""");
        var content = new RecoveryActiveDescriptor {
            layout_version = "v1", manifest_sha256 = list, identity_sha256 = identity,
            staging_mode = RecoveryDescriptor.StagingMode, staging_complete = true
        };
        // Both get the same text, as TryOpen compares their fields with each other. They come
        // last, so that they name only lists already on disk.
        foreach (string name in new[] { RecoveryContentLayout.Active, RecoveryContentLayout.Bootstrap })
            Save(recovery, name, Json.Write(content, indented: true));
    }

    static string Save(string folder, string name, string text) {
        byte[] bytes = Encoding.UTF8.GetBytes(text);
        Directory.CreateDirectory(folder);
        File.WriteAllBytes(Path.Combine(folder, name), bytes);
        return Digest(bytes);
    }

    static string Digest(byte[] bytes) => Sha256Util.ToHex(Sha256Util.Hash(bytes));
}
