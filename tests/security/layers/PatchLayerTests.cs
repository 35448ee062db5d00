/*
 * Runs PatchLayerCheck on a real folder and compares its verdict, its counts and what is left on
 * the disk. The constructor lays down two members and a signed manifest for patch 3; a test then
 * damages the folder and calls Check, which supplies the usual arguments. The proof lives as long
 * as the test object, so a second Check in one test sees what the first one proved. xUnit creates
 * a new object for each test case, so neither folder nor proof carries over.
 */
using System.Text;
using Tq5.Security;

namespace Security.Tests;

/// <summary>A patch folder on disk, with every way in which somebody, or a crash, may have left it.</summary>
public sealed class PatchLayerTests : IDisposable {
    readonly string folder = Directory.CreateTempSubdirectory("layer").FullName;
    readonly VerificationProof proof = new();

    /// <summary>
    /// The members must be on the disk before Write, which reads their sizes and digests from
    /// there.
    /// </summary>
    public PatchLayerTests() {
        Put("3f/town.bundle", "houses");
        Put("scripts/lantern.lua", "return 'red'");
        Write(3, "3f/town.bundle", "scripts/lantern.lua");
    }

    public void Dispose() => Directory.Delete(folder, true);

    string At(string path) => Path.Combine(folder, path);

    void Put(string path, string text) {
        Directory.CreateDirectory(Path.GetDirectoryName(At(path))!);
        File.WriteAllText(At(path), text);
    }

    /// <summary>
    /// Lists the members as they are now and signs exactly the bytes it writes, so a file changed
    /// afterwards no longer fits the list. Paths are sorted by ordinal value because the parser
    /// refuses a list out of order.
    /// </summary>
    void Write(int patch, params string[] members) {
        var list = members.Order(StringComparer.Ordinal).Select(path => {
            string digest = Sha256Util.ToHex(Sha256Util.HashFile(At(path)).Digest);
            return $$"""{"path":"{{path}}","size":{{new FileInfo(At(path)).Length}},"sha256":"{{digest}}"}""";
        });
        byte[] json = Encoding.ASCII.GetBytes(
            $$"""{"schema":"tq5-android-patch-manifest/v1","version":"1.1.{{patch}}","patch":{{patch}},"members":[{{string.Join(',', list)}}]}""");
        File.WriteAllBytes(At("tq5-patch-manifest.json"), json);
        File.WriteAllBytes(At("tq5-patch-manifest.sig"), TestKeys.Sign(json));
    }

    /// <summary>
    /// Does the deleting that the check asks for. A path can arrive with the link prefix or a
    /// trailing slash, and both are removed first. Directory.Delete is called without recursion: on
    /// a link it removes just the link and leaves the target's content, and on a real folder it
    /// works only when that is empty.
    /// </summary>
    bool Delete(string path) {
        path = At(path.Replace(PatchTreeAudit.LinkPrefix, "").TrimEnd('/'));
        if (Directory.Exists(path)) Directory.Delete(path); else File.Delete(path);
        return true;
    }

    /// <summary>
    /// Defaults describe the undamaged case: the version matches the manifest and nothing newer was
    /// accepted before. Sleep does nothing, so the retries after a missing manifest cost no time.
    /// Each call may add to the shared proof.
    /// </summary>
    PatchLayerCheckResult Check(string? version = "1.1.3", long accepted = 0, Func<string, bool>? delete = null, PatchLayerCheckOptions? options = null) =>
        PatchLayerCheck.Run(folder, TestKeys.Key, PatchLayerCheck.ExpectedFromVersionText(version, 1, 1),
            accepted, proof, false, 4, null, delete ?? Delete, options ?? new() { Sleep = static _ => { } });

    [Fact]
    public void What_is_proven_is_not_hashed_again_unless_it_is_code() {
        // On the first run both files are hashed. On the second the bundle passes by its proof,
        // but the script is code and is hashed again, hence hashed 1 and proof 1.
        Assert.Equal("members 2 present 2 hashed 2 proof 0 absent 0 deleted 0 listing-miss 0", Check().Detail);
        var again = VerificationProof.Parse(proof.Serialize());
        Assert.Equal(proof.Serialize(), again.Serialize());
        Assert.Equal("members 2 present 2 hashed 1 proof 1 absent 0 deleted 0 listing-miss 0", Check().Detail);
        // The content is unchanged; a different write time alone voids the proof, so both files
        // are hashed.
        File.SetLastWriteTimeUtc(At("3f/town.bundle"), DateTime.UtcNow.AddHours(-1));
        Assert.Equal(2, Check().Members!.Hashed);
        // One incomplete line discards the entire proof, not just that line; the cost is hashing
        // again.
        Assert.Equal(0, VerificationProof.Parse([.. proof.Serialize(), .. "half a line\n"u8]).Count);
    }

    /// <summary>
    /// Drop means the list or its version cannot be relied on, Repair that a listed file is wrong
    /// or has vanished, and OkAfterDelete that only unlisted things had to go. The detail is
    /// compared by its beginning, so a row may give just the first counts.
    /// </summary>
    [Theory]
    [InlineData("nothing", PatchLayerOutcome.Ok, "None", "members 2")]
    [InlineData("no version", PatchLayerOutcome.NoLayer, "None", "")]
    [InlineData("patch 0", PatchLayerOutcome.NoLayer, "None", "")]
    [InlineData("another game", PatchLayerOutcome.Drop, "VersionMismatch", "VersionMismatch: 1.1.3 vs local 1.2.3")]
    [InlineData("another patch", PatchLayerOutcome.Drop, "VersionMismatch", "VersionMismatch: 1.1.3 vs local 1.1.2")]
    [InlineData("unreadable version", PatchLayerOutcome.Drop, "VersionMismatch", "VersionMismatch: 1.1.3 vs local soon")]
    [InlineData("older than accepted", PatchLayerOutcome.Drop, "Rollback", "Rollback: 3 < last accepted 4")]
    [InlineData("a blank more", PatchLayerOutcome.Drop, "SignatureInvalid", "SignatureInvalid: signature does not verify")]
    [InlineData("no list", PatchLayerOutcome.Drop, "ManifestMissing", "PatchManifestException: ManifestMissing: manifest absent")]
    [InlineData("no signature", PatchLayerOutcome.Drop, "SignatureMissing", "PatchManifestException: SignatureMissing: signature absent")]
    [InlineData("short signature", PatchLayerOutcome.Drop, "SignatureLength", "SignatureLength: 383")]
    [InlineData("long signature", PatchLayerOutcome.Drop, "TooLarge", "TooLarge: tq5-patch-manifest.sig")]
    [InlineData("another file", PatchLayerOutcome.OkAfterDelete, "None", "members 2 present 2 hashed 2 proof 0 absent 0 deleted 1")]
    [InlineData("another case", PatchLayerOutcome.OkAfterDelete, "None", "members 2 present 2 hashed 2 proof 0 absent 0 deleted 1")]
    [InlineData("a linked folder", PatchLayerOutcome.OkAfterDelete, "None", "members 2 present 2 hashed 2 proof 0 absent 0 deleted 1")]
    [InlineData("a linked member", PatchLayerOutcome.OkAfterDelete, "None", "members 2 present 1 hashed 1 proof 0 absent 1 deleted 1")]
    [InlineData("the program's records", PatchLayerOutcome.Ok, "None", "members 2")]
    [InlineData("a file less", PatchLayerOutcome.Ok, "None", "members 2 present 1 hashed 1 proof 0 absent 1")]
    [InlineData("a proven file less", PatchLayerOutcome.Repair, "None", "size 0 hash 0 vanished 1 case 0 first-vanished=scripts/lantern.lua")]
    [InlineData("another length", PatchLayerOutcome.Repair, "None", "size 1 hash 1 vanished 0 case 0 first-size=scripts/lantern.lua")]
    [InlineData("another content", PatchLayerOutcome.Repair, "None", "size 0 hash 1 vanished 0 case 0 first-hash=scripts/lantern.lua")]
    public void Each_damage_has_its_answer(string damage, PatchLayerOutcome outcome, string error, string detail) {
        const string script = "scripts/lantern.lua", list = "tq5-patch-manifest.json", signature = "tq5-patch-manifest.sig";
        // This folder lies outside the patch and is the target of the links below; its file would
        // be lost if a deletion followed a link.
        string outside = Directory.CreateTempSubdirectory("outside").FullName;
        File.WriteAllText(Path.Combine(outside, "precious"), "stays");
        string? version = "1.1.3";
        switch (damage) {
            case "no version": version = null; break;
            case "patch 0": version = "1.1.0"; break;
            case "another game": version = "1.2.3"; break;
            // The line break at the end is tolerated: the message shows 1.1.2 without it.
            case "another patch": version = "1.1.2\n"; break;
            case "unreadable version": version = "soon"; break;
            case "a blank more": File.AppendAllText(At(list), " "); break;
            case "no list": File.Delete(At(list)); break;
            case "no signature": File.Delete(At(signature)); break;
            case "short signature": File.WriteAllBytes(At(signature), File.ReadAllBytes(At(signature))[..383]); break;
            case "long signature": File.WriteAllBytes(At(signature), new byte[5000]); break;
            case "another file": Put("scripts/evil.lua", "return 'mine'"); break;
            // Needs a file system that tells upper from lower case; elsewhere this would overwrite
            // the member itself.
            case "another case": Put("scripts/Lantern.lua", "return 'mine'"); break;
            case "a linked folder": Directory.CreateSymbolicLink(At("3f/link"), outside); break;
            // The link is deleted, not followed, so the member then counts as absent: present 1,
            // absent 1, deleted 1.
            case "a linked member": File.Delete(At(script)); File.CreateSymbolicLink(At(script), Path.Combine(outside, "precious")); break;
            // These names are not in the manifest either, but they are left alone and deleted
            // stays 0.
            case "the program's records": Put("Version.txt", "1.1.3"); Put("patched.data", ""); Put("3f/x.bundle.part2", "half"); break;
            case "a file less": File.Delete(At(script)); break;
            // The Check before the deletion records the script as proven. Without that record, as
            // in the case above, a missing member is merely absent and the layer still passes.
            case "a proven file less": Check(); File.Delete(At(script)); break;
            // 'blue' is one character longer than 'red', so size and hash both count; 'Red' in the
            // next case keeps the length, and only the hash can tell.
            case "another length": Put(script, "return 'blue'"); break;
            case "another content": Put(script, "return 'Red'"); break;
        }
        var result = Check(version, damage == "older than accepted" ? 4 : 0);
        Assert.Equal((outcome, error), (result.Outcome, result.Error.ToString()));
        Assert.StartsWith(detail, result.Detail);
        // Only a file that is there with wrong content has to be deleted before the repair; a
        // vanished one leaves nothing to delete.
        Assert.Equal(outcome == PatchLayerOutcome.Repair && damage != "a proven file less", result.ToDeleteForRepair.Contains(script));
        Assert.Equal("stays", File.ReadAllText(Path.Combine(outside, "precious")));
        Assert.False(Directory.Exists(At("3f/link")) || File.Exists(At("scripts/evil.lua")));
        Directory.Delete(outside, true);
    }

    [Fact]
    public void A_list_that_is_still_being_written_is_waited_for() {
        byte[] json = File.ReadAllBytes(At("tq5-patch-manifest.json"));
        File.Delete(At("tq5-patch-manifest.json"));
        var told = new List<string>();
        var waits = new List<int>();
        // Takes the place of sleeping and restores the manifest during the second wait. Attempts 1
        // and 2 therefore fail, with waits of 200 and 500, and attempt 3 reads it.
        void Wait(int ms) {
            waits.Add(ms);
            if (waits.Count == 2) File.WriteAllBytes(At("tq5-patch-manifest.json"), json);
        }
        var result = Check(options: new() { Log = told.Add, Sleep = Wait });
        Assert.True(result.IsTrusted);
        Assert.Equal([200, 500], waits);
        Assert.Equal($"[PatchManifest] manifest read ok on attempt 3 json=exists:{json.Length}B sig=exists:384B", told[^1]);
    }

    [Fact]
    public void When_a_stranger_cannot_be_deleted_nothing_is_trusted() {
        Put("evil.lua", "1");
        Put("more.lua", "2");
        int asked = 0;
        // Two strangers are there, but asked stays at 1: the first failed deletion ends the check.
        var result = Check(delete: _ => { asked++; return false; });
        Assert.Equal((PatchLayerOutcome.Drop, "delete of an unlisted file failed", 1), (result.Outcome, result.Detail, asked));
    }

    [Fact]
    public void A_file_that_had_to_come_may_not_be_absent() {
        File.Delete(At("3f/town.bundle"));
        // Absence is normally accepted, and MustExist turns it into a repair for the members it
        // picks. The bundle was gone before any check could prove it, so the plain Check
        // afterwards still trusts the layer.
        var result = Check(options: new() { MustExist = static member => member.Path.EndsWith(".bundle", StringComparison.Ordinal) });
        Assert.Equal((PatchLayerOutcome.Repair, "3f/town.bundle"), (result.Outcome, result.FirstOffender));
        Assert.True(Check().IsTrusted);
    }

    [Fact]
    public void A_start_is_reused_only_for_the_very_same_list() {
        var result = Check();
        // The record ties together the digest, the manifest and the members found by a completed
        // check. The first CanReuse call succeeds, and each later one changes a single argument,
        // which must be enough to refuse.
        var start = new PatchStartRecord(result.ManifestDigest, result.Manifest, result.Members!.VerifiedPresent);
        var expected = new ExpectedPatchVersion(1, 1, 3, "1.1.3");
        Assert.True(ZeroDeltaFinalize.CanReuse(start, result.ManifestDigest, expected, 0));
        Assert.False(ZeroDeltaFinalize.CanReuse(start, result.ManifestDigest, expected, 1));
        Assert.False(ZeroDeltaFinalize.CanReuse(start, result.ManifestDigest, expected with { Patch = 4 }, 0));
        Assert.False(ZeroDeltaFinalize.CanReuse(start, ZeroDeltaFinalize.ManifestDigest(null, null), expected, 0));
        Assert.False(ZeroDeltaFinalize.CanReuse(null, result.ManifestDigest, expected, 0));
    }
}
