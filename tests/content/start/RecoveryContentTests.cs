/*
 * Follows recovery scripts from a written content folder to the point where the game may load
 * them, and spoils one thing at a time on the way. Write lays out a small valid content, Manifest
 * and Reader look at what is then on disk, and the tests compare the exact refusal code. Path
 * rules, module lookup, payload checks, manifest validation and the build identity are tested
 * singly, then together by opening a whole content root. A root must be opened before its reader
 * can initialize the runtime context. The last test covers how lost files are reported across
 * threads and handled in frames.
 */
using System.Text;
using Client.Content;
using Engine;
using Engine.Tests;

namespace Client.Tests;

/// <summary>Scripts reach the game only out of a content that is exactly what the program expects.</summary>
public sealed class RecoveryContentTests : EngineTest {
    string Recovery => Path.Combine(TemporaryFolder, "content", "Recovery");
    RecoveryFileContentReader Reader => new(Recovery);

    /// <summary>
    /// Each script returns its own module name, so contents and hashes differ between modules. The
    /// payload is the custom header followed by the same source bytes.
    /// </summary>
    void Write(params string[] modules) => RecoveryContentWriter.Write(Recovery, "harbour", modules.Select(static module => {
        byte[] source = Encoding.UTF8.GetBytes($"return '{module}'");
        return (module + ".lua", source, (byte[])[.. RecoveryLuaSourceResolver.CustomHeader, .. source]);
    }));

    /// <summary>
    /// Parsed from disk at each access, so two uses give separate objects. A test that changes the
    /// manifest must keep one in a local, and its changes do not reach the file.
    /// </summary>
    RecoveryCompatibilityManifest Manifest =>
        Json.Read<RecoveryCompatibilityManifest>(File.ReadAllText(Path.Combine(Recovery, RecoveryContentLayout.Manifest)));

    /// <summary>
    /// The second column holds either the normalized path or the refusal code. Outer blanks go,
    /// backslashes become slashes and single dots are dropped, so " a\b/./c " gives a/b/c. C:a
    /// passes as a plain name, while C:/a counts as absolute.
    /// </summary>
    [Theory]
    [InlineData(" a\\b/./c ", "a/b/c")]
    [InlineData("C:a", "C:a")]
    [InlineData("a/../b", "recovery_path_traversal")]
    [InlineData("/a", "absolute_recovery_path")]
    [InlineData("C:/a", "absolute_recovery_path")]
    [InlineData(" ", "empty_recovery_relative_path")]
    [InlineData("./.", "empty_recovery_relative_path")]
    public void Paths_stay_in_their_folder(string path, string result) {
        string found;
        try { found = RecoveryPathRules.NormalizeRelativeFile(path); } catch (RecoveryPolicyException e) { found = e.Code; }
        Assert.Equal(result, found);
    }

    /// <summary>
    /// Dots act as separators, case is ignored and a .lua ending is dropped. A bare last segment is
    /// enough when it fits one module: main finds ui/main, but util fits both a/util and b/util. An
    /// exact name wins, so boat is not ambiguous beside town/boat.
    /// </summary>
    [Theory]
    [InlineData("ui.main", "ui/main")]
    [InlineData("UI/Main.LUA", "ui/main")]
    [InlineData("main", "ui/main")]
    [InlineData("boat", "boat")]
    [InlineData("util", "ambiguous_reconstructed_module_alias")]
    [InlineData("nothing", "reconstructed_module_not_admitted")]
    [InlineData("../main", "recovery_path_traversal")]
    [InlineData(".lua", "empty_logical_module")]
    public void Modules_are_found_by_all_their_names(string name, string result) {
        Write("ui/main", "a/util", "b/util", "boat", "town/boat");
        var resolver = new RecoveryLuaSourceResolver(Manifest, Reader);
        Assert.Equal(result, resolver.TryResolve(name, out var found, out string? error) ? found.LogicalModule : error);
        // A failed lookup must leave no provider behind, so callers cannot take an earlier one for
        // the current result.
        Assert.Equal(found == null ? null : RecoverySourceKind.ReconstructedPayload, resolver.LastSelectedProvider);
    }

    /// <summary>
    /// The codes also fix the order of the checks. An added byte spoils the hash too but is
    /// reported as length, and a broken header is reported before the hash.
    /// </summary>
    [Theory]
    [InlineData("missing", "reconstructed_payload_missing")]
    [InlineData("longer", "reconstructed_payload_length_mismatch")]
    [InlineData("plain", "reconstructed_payload_static_format_invalid")]
    [InlineData("changed", "reconstructed_payload_hash_mismatch")]
    [InlineData("linked", "recovery_content_symlink_unsupported")]
    public void A_script_that_was_touched_does_not_run(string damage, string code) {
        Write("boat");
        string file = Path.Combine(Recovery, "LuaPayload/boat.lua");
        byte[] bytes = File.ReadAllBytes(file);
        if (damage == "missing") File.Delete(file);
        if (damage == "longer") File.WriteAllBytes(file, [.. bytes, 0]);
        // Overwrites the first header byte and keeps the length, so the length check passes and
        // the format check has to catch it.
        if (damage == "plain") bytes[0] = 0x1B;
        // Flips one bit in the last byte, which belongs to the source; length and header stay
        // right and only the hash can tell.
        if (damage == "changed") bytes[^1] ^= 1;
        if (damage is "plain" or "changed") File.WriteAllBytes(file, bytes);
        // The link leads to the untouched bytes, so it is refused for being a link and not for its
        // content.
        if (damage == "linked") {
            File.Move(file, file + ".other");
            File.CreateSymbolicLink(file, file + ".other");
        }
        Assert.False(new RecoveryLuaSourceResolver(Manifest, Reader).TryResolve("boat", out _, out string? error));
        Assert.Equal(code, error);
        Errors.Clear();
    }

    /// <summary>
    /// An empty code means the manifest must still validate. An emptied module list is valid, but a
    /// null list or a null entry is not. Names are compared exactly for duplicates and again
    /// without case, which is why BOAT beside boat has its own code. A new fault should break one
    /// rule only, or an earlier check may answer first.
    /// </summary>
    public static TheoryData<string, Action<RecoveryCompatibilityManifest>> Faults => new() {
        { "", static m => { } },
        { "", static m => m.modules!.Clear() },
        { "recovery_manifest_schema_unsupported", static m => m.schema_version = 5 },
        { "android_manifest_schema_upgrade_required", static m => (m.schema_version, m.build_target) = (3, "AndroidPlayer") },
        { "legacy_manifest_platform_fields_forbidden", static m => m.schema_version = 3 },
        { "manifest_build_target_missing", static m => m.build_target = "" },
        { "unknown_recovery_build_target", static m => m.build_target = "windowsStandalone" },
        { "manifest_android_cpu_abi_invalid", static m => m.build_target = "AndroidPlayer" },
        { "manifest_windows_scripting_backend_invalid", static m => m.scripting_backend = "NativeAot" },
        { "manifest_variant_source_kind_mismatch", static m => m.lua_source_kind = "OfficialPayload" },
        { "implicit_recovered_fallback_forbidden", static m => m.recovered_fallback_allowed = true },
        { "manifest_modules_missing", static m => m.modules = null },
        { "manifest_compiler_kind_invalid", static m => m.compiler_kind = "official" },
        { "manifest_player_lua_hash_invalid", static m => m.approved_player_lua_sha256 = new string('0', 64) },
        { "release_config_evidence_incomplete", static m => m.release_config_evidence_sha256 = new string('0', 64) },
        { "manifest_module_null", static m => m.modules!.Add(null) },
        { "logical_module_not_canonical", static m => m.modules![0]!.logical_module = "boat/" },
        { "duplicate_logical_module", static m => m.modules!.Add(m.modules[0]) },
        { "case_colliding_logical_module", static m => m.modules![1]!.logical_module = "BOAT" },
        { "release_config_module_evidence_missing", static m => m.modules![0]!.source_authority = "ReleaseConfigSnapshot" },
        { "recovery_path_traversal", static m => m.modules![0]!.payload_relative_path = "../../evil.lua" },
        { "module_payload_hash_invalid", static m => m.modules![0]!.payload_sha256 = "00" },
        { "module_not_compiled", static m => m.modules![0]!.status = "pending" }
    };

    [Theory]
    [MemberData(nameof(Faults))]
    public void A_manifest_is_refused_at_its_first_fault(string code, Action<RecoveryCompatibilityManifest> spoil) {
        Write("boat", "gull");
        var manifest = Manifest;
        spoil(manifest);
        // Validate reports by throwing, so for a sound manifest returning at all is the proof.
        if (code.Length == 0) manifest.Validate();
        else Assert.Equal(code, Assert.Throws<RecoveryPolicyException>(manifest.Validate).Code);
    }

    [Fact]
    public void The_identity_covers_what_decides_and_no_order() {
        Write("boat", "gull");
        var manifest = Manifest;
        string identity = RecoveryBuildIdentity.Compute(manifest);
        Assert.Equal(manifest.compiled_identity_sha256, identity);
        // Neither the order of the modules nor a chunk name may move the identity, whereas a
        // changed payload hash below must. Otherwise equal contents would get different
        // identities, or different ones the same.
        manifest.modules!.Reverse();
        manifest.modules[0]!.chunk_name = "another";
        Assert.Equal(identity, RecoveryBuildIdentity.Compute(manifest));
        manifest.modules[0]!.payload_sha256 = new string('0', 64);
        Assert.NotEqual(identity, RecoveryBuildIdentity.Compute(manifest));
    }

    /// <summary>
    /// A null text deletes the file, an empty file name changes nothing, and any other text
    /// replaces the content. The manifest {} fails on its hash, before its missing fields matter.
    /// </summary>
    [Theory]
    [InlineData("", "", "")]
    [InlineData("active.json", null, "recovery_active_descriptor_missing")]
    [InlineData("active.json", "null", "recovery_active_descriptor_invalid")]
    [InlineData("active.json", "{}", "recovery_staging_incomplete")]
    [InlineData("recovery-compatibility-manifest.json", null, "recovery_manifest_missing")]
    [InlineData("recovery-compatibility-manifest.json", "{}", "recovery_manifest_hash_mismatch")]
    [InlineData("recovery-build-identity.json", "{}", "recovery_identity_hash_mismatch")]
    [InlineData("recovery-bootstrap.json", "{ \"layout_version\": \"v2\" }", "recovery_layout_version_mismatch")]
    public void A_content_root_opens_when_everything_belongs_together(string file, string? text, string code) {
        Write("boat");
        // Set before the root is opened; the checker's Take supplies "the whole", which is
        // expected below as the content hash.
        BaseContentHealth.Use(new Checker());
        if (text == null) File.Delete(Path.Combine(Recovery, file)); else if (file.Length > 0) File.WriteAllText(Path.Combine(Recovery, file), text);
        var root = RecoveryContentRoot.Find(Path.GetDirectoryName(Recovery)!, Path.Combine(TemporaryFolder, "none"));
        // Read after the damage, so the case with layout v2 hands the altered descriptor to
        // TryOpen.
        var bootstrap = Json.Read<RecoveryBootstrapDescriptor>(File.ReadAllText(Path.Combine(Recovery, RecoveryContentLayout.Bootstrap)));
        Assert.Equal(code.Length == 0, root.TryOpen(bootstrap, out string error));
        Assert.Equal(code, error);
        if (code.Length == 0) Assert.Equal(("v1", "the whole"), (root.CreateRuntimeEvidence().layout_version, root.ContentSha256));
        Errors.Clear();
    }

    /// <summary>As after a newer game was copied over an older one.</summary>
    [Fact]
    public void What_the_list_does_not_name_is_passed_over_and_never_read() {
        Write("boat");
        string content = Path.GetDirectoryName(Recovery)!, file = Path.Combine(Recovery, "Protocol/proto.pb.bytes");
        BaseContentHealth.Use(new Checker());
        // The list is written before the protocol file exists, so that file lies on disk unnamed
        // and must be reported as missing. Writing the list again afterwards takes it in, and the
        // same read succeeds.
        ContentTree.Write(content);
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        File.WriteAllText(file, "of the older game");
        Assert.Equal("recovery_runtime_content_missing", Read());
        ContentTree.Write(content);
        Assert.Equal("", Read());

        // Opens the root and initializes the context anew on each call, so the second call sees
        // the new list. The script must resolve both times: an unlisted file does not spoil the
        // rest.
        string Read() {
            var root = RecoveryContentRoot.Find(content, Path.Combine(TemporaryFolder, "none"));
            var bootstrap = Json.Read<RecoveryBootstrapDescriptor>(File.ReadAllText(Path.Combine(Recovery, RecoveryContentLayout.Bootstrap)));
            Assert.True(root.TryOpen(bootstrap, out string error), error);
            Assert.True(RecoveryLuaRuntimeContext.TryInitialize(root.Reader, out string? refused), refused);
            Assert.True(RecoveryLuaRuntimeContext.TryResolve("boat", out _, out refused), refused);
            return RecoveryLuaRuntimeContext.TryReadContent("Protocol/proto.pb.bytes", out _, out refused) ? "" : refused!;
        }
    }

    sealed class Checker : IContentVerifier {
        public int Invalidated, Failures;
        public string DecisionLine => "fine";
        /// <summary>
        /// Throws while Failures is above zero and counts only the calls that succeed. With
        /// Failures at 1 the first call throws and the second makes Invalidated 1.
        /// </summary>
        public void InvalidateProof() { if (Failures-- > 0) throw new IOException("not now"); Invalidated++; }
        public void RequestRepair() { }
        public string Take(string root) => "the whole";
    }

    [Fact]
    public void A_lost_file_is_passed_on_once() {
        var checker = new Checker { Failures = 1 };
        BaseContentHealth.Use(checker);
        BaseContentHealth.Install();
        // ToArray starts all three tasks at once; without it the lazy sequence would start none
        // here.
        var readers = Enumerable.Range(0, 3).Select(static i => Task.Run(() => BaseContentHealth.ReportBaseReadFailure($"file {i}"))).ToArray();
        // A plain wait may run them on this thread.
        Waiting.Until(() => Array.TrueForAll(readers, static reader => reader.IsCompleted));
        // Reports from other threads only leave a note: the proof is not touched until a frame
        // runs.
        Assert.Equal(0, checker.Invalidated);
        App.RunFrames(1);                               // fails, and is tried again
        App.RunFrames(1);
        BaseContentHealth.ReportBaseReadFailure("another");
        App.RunFrames(1);
        // The report after the successful retry does not invalidate again, so the count stays at
        // 1. Four reports and one failed attempt add up to the five errors.
        Assert.Equal((1, 5), (checker.Invalidated, Errors.Count));
        Errors.Clear();
    }
}
