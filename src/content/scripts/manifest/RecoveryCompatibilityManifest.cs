namespace Client.Content;

/// <summary>
/// What binds scripts to the program that runs them: the platform, the compiler, and each module with its digests. The keys
/// of the file are the names here.
/// </summary>
public sealed class RecoveryCompatibilityManifest {
    public const string FileName = "recovery-compatibility-manifest.json";
    const int Legacy = 3, Platform = 4;

    public int schema_version;
    public string? build_variant, lua_source_kind, build_target, cpu_abi, scripting_backend, application_identifier;
    public bool recovered_fallback_allowed;
    public string? compiler_evidence_id, compiler_kind, approved_player_lua_sha256, compiled_identity_sha256;
    public string? release_config_evidence_sha256, release_config_overlay_membership_sha256;
    public List<RecoveryLuaModuleRecord?>? modules;

    /// <summary>Content must never pass for that of the game that players have.</summary>
    public static bool IsProductionApplicationIdentifier(string? value) =>
        LauncherConfig.GetBuildConfig("production_application_identifiers")
            .Split(' ', StringSplitOptions.RemoveEmptyEntries).Contains(value, StringComparer.Ordinal);

    /// <summary>Throws at the first rule that is broken.</summary>
    public void Validate() {
        var target = ValidatePlatform();
        var variant = HybridRecoveryBuildVariantParser.Parse(build_variant);
        var source = RecoveryPathRules.ParseSourceKind(lua_source_kind);
        Require(variant.ToString() == source.ToString(), "manifest_variant_source_kind_mismatch");
        Require(!recovered_fallback_allowed, "implicit_recovered_fallback_forbidden");
        Require(modules != null, "manifest_modules_missing");
        if (variant == HybridRecoveryBuildVariant.ReconstructedPayload) {
            Require(compiler_kind == "reconstructed_compatible", "manifest_compiler_kind_invalid");
            Require(!IsBlank(compiler_evidence_id), "compiler_evidence_id_missing");
            if (target == RecoveryBuildTarget.AndroidPlayer) RecoveryPathRules.RequireSha256(approved_player_lua_sha256, "manifest_player_lua_hash_invalid");
            else Require(approved_player_lua_sha256 == PlayerLua.Sha256, "manifest_player_lua_hash_invalid");
        }
        Require(IsBlank(release_config_evidence_sha256) == IsBlank(release_config_overlay_membership_sha256), "release_config_evidence_incomplete");
        if (!IsBlank(release_config_evidence_sha256)) {
            RecoveryPathRules.RequireSha256(release_config_evidence_sha256, "release_config_evidence_hash_invalid");
            RecoveryPathRules.RequireSha256(release_config_overlay_membership_sha256, "release_config_membership_hash_invalid");
        }
        ValidateModules(source);
    }

    RecoveryBuildTarget ValidatePlatform() {
        if (schema_version == Legacy) {
            Require(build_target != nameof(RecoveryBuildTarget.AndroidPlayer), "android_manifest_schema_upgrade_required");
            bool isPlain = IsBlank(build_target) && IsBlank(cpu_abi) && IsBlank(scripting_backend) && IsBlank(application_identifier);
            Require(isPlain, "legacy_manifest_platform_fields_forbidden");
            return RecoveryBuildTarget.WindowsStandalone;
        }
        Require(schema_version == Platform, "recovery_manifest_schema_unsupported");
        Require(!IsBlank(build_target), "manifest_build_target_missing");
        Require(!IsBlank(cpu_abi), "manifest_cpu_abi_missing");
        Require(!IsBlank(scripting_backend), "manifest_scripting_backend_missing");
        Require(!IsBlank(application_identifier), "manifest_application_identifier_missing");
        var target = RecoveryPlatformParser.ParseBuildTarget(build_target);
        var abi = RecoveryPlatformParser.ParseCpuAbi(cpu_abi);
        var backend = RecoveryPlatformParser.ParseScriptingBackend(scripting_backend);
        if (target == RecoveryBuildTarget.AndroidPlayer) {
            Require(abi == RecoveryCpuAbi.Arm64V8a, "manifest_android_cpu_abi_invalid");
            Require(backend == RecoveryScriptingBackend.NativeAot, "manifest_android_scripting_backend_invalid");
            Require(!IsProductionApplicationIdentifier(application_identifier), "manifest_production_application_id_forbidden");
        } else {
            Require(abi == RecoveryCpuAbi.WindowsX86_64, "manifest_windows_cpu_abi_invalid");
            Require(backend == RecoveryScriptingBackend.ManagedJit, "manifest_windows_scripting_backend_invalid");
        }
        return target;
    }

    void ValidateModules(RecoverySourceKind source) {
        HashSet<string> names = new(StringComparer.Ordinal), anyCase = new(StringComparer.OrdinalIgnoreCase);
        foreach (var module in modules!) {
            if (module == null) throw new RecoveryPolicyException("manifest_module_null");
            string name = RecoveryPathRules.NormalizeLogicalModule(module.logical_module, convertDots: false, removeLuaSuffix: false);
            Require(name == module.logical_module, "logical_module_not_canonical");
            Require(names.Add(name), "duplicate_logical_module");
            Require(anyCase.Add(name), "case_colliding_logical_module");
            RecoveryPathRules.NormalizeRelativeFile(module.source_relative_path);
            if (module.source_authority == "ReleaseConfigSnapshot") {
                bool hasEvidence = !IsBlank(module.source_evidence_id) && !IsBlank(module.source_evidence_relative_path);
                Require(!IsBlank(release_config_evidence_sha256) && hasEvidence, "release_config_module_evidence_missing");
                RecoveryPathRules.NormalizeRelativeFile(module.source_evidence_relative_path);
            } else Require(module.source_authority == "CurrentProject", "module_source_authority_invalid");
            RecoveryPathRules.NormalizeRelativeFile(module.payload_relative_path);
            RecoveryPathRules.RequireSha256(module.source_sha256, "module_source_hash_invalid");
            RecoveryPathRules.RequireSha256(module.payload_sha256, "module_payload_hash_invalid");
            Require(module.payload_size >= 1, "module_payload_length_invalid");
            Require(module.compiler_evidence_id == compiler_evidence_id, "module_compiler_evidence_mismatch");
            Require(module.selected_provider == source.ToString(), "module_provider_variant_mismatch");
            Require(module.status == "compiled", "module_not_compiled");
        }
    }

    static bool IsBlank(string? text) => string.IsNullOrWhiteSpace(text);
    static void Require(bool isRight, string errorCode) { if (!isRight) throw new RecoveryPolicyException(errorCode); }
}
