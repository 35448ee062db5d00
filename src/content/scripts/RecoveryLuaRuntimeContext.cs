using System.Diagnostics.CodeAnalysis;
using System.Text;
using System.Text.Json;
using Engine;

namespace Client.Content;

/// <summary>The scripts, and the small files that go with them. Content that was opened comes first; without any, the shipped one. Any thread.</summary>
public static class RecoveryLuaRuntimeContext {
    static readonly PerRun<State> state = new(LoadShipped);

    // The reader is there without the resolver when only the scripts are refused.
    sealed record State(IRecoveryContentReader? Reader, RecoveryLuaSourceResolver? Resolver, string? Error);

    /// <summary>Takes the scripts of a content root. The error is a code that says why they can't run.</summary>
    public static bool TryInitialize(IRecoveryContentReader? contentReader, out string? error) {
        state.Value = Load(contentReader);
        error = Current.Error;
        return error == null;
    }

    static State Current => state.Value;

    static State LoadShipped() {
        try {
            var listed = ContentTree.NamesIn(Folders.Shipped, "Recovery/");
            return Load(new RecoveryFileContentReader(Path.Combine(Folders.Shipped, "Recovery"), requireExistingRoot: false, listed));
        }
        catch (RecoveryPolicyException e) { return new(null, null, "recovery_manifest_load_failed:" + e.GetType().Name); }
    }

    static State Load(IRecoveryContentReader? reader) {
        IRecoveryContentReader? accepted = null;
        try {
            if (reader == null) throw new RecoveryPolicyException("recovery_content_reader_missing");
            if (!reader.Exists(RecoveryContentLayout.Manifest)) throw new RecoveryPolicyException("recovery_compatibility_manifest_missing");
            var manifest = ReadManifest(reader);
            manifest.Validate();
            if (RecoveryBuildIdentity.Compute(manifest) != manifest.compiled_identity_sha256)
                throw new RecoveryPolicyException("recovery_build_identity_mismatch");
            accepted = reader;
            return new(reader, new(manifest, reader), null);
        } catch (RecoveryPolicyException e) {
            return new(accepted, null, e.Code);
        } catch (Exception e) {
            return new(accepted, null, "recovery_manifest_load_failed:" + e.GetType().Name);
        }
    }

    static RecoveryCompatibilityManifest ReadManifest(IRecoveryContentReader reader) {
        try { return Json.Read<RecoveryCompatibilityManifest>(reader.ReadAllText(RecoveryContentLayout.Manifest, Encoding.UTF8)); }
        catch (JsonException) { throw new RecoveryPolicyException("recovery_compatibility_manifest_invalid"); }
    }

    /// <summary>Names are given as scripts write them: parts between dots or slashes, in any letter case, with ".lua" or without.</summary>
    public static bool TryResolve(string requestedModule, [NotNullWhen(true)] out RecoveryLuaResolution? resolution, out string? error) {
        if (Current is { Resolver: { } resolver }) return resolver.TryResolve(requestedModule, out resolution, out error);
        (resolution, error) = (null, Current.Error);
        return false;
    }

    /// <summary>A file below "Protocol/" or "Config/".</summary>
    public static bool TryReadContent(string logicalPath, [NotNullWhen(true)] out byte[]? bytes, out string? error) {
        (bytes, error) = (null, null);
        try {
            var reader = Current.Reader ?? throw new RecoveryPolicyException("recovery_content_reader_not_initialized");
            string path = RecoveryPathRules.NormalizeRelativeFile(logicalPath);
            if (!path.StartsWith("Protocol/", StringComparison.Ordinal) && !path.StartsWith("Config/", StringComparison.Ordinal))
                throw new RecoveryPolicyException("recovery_runtime_content_kind_unsupported");
            if (!reader.Exists(path)) throw new RecoveryPolicyException("recovery_runtime_content_missing");
            bytes = reader.ReadAllBytes(path);
        } catch (RecoveryPolicyException e) { error = e.Code; }
        return bytes != null;
    }
}
