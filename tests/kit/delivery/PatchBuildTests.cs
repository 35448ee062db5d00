/*
 * Builds small games from text files, makes patches from the difference between a shipped build
 * and a newer one, and checks what games would receive. Publish builds the sources to "out", and
 * Copy keeps such a build as the shipped one before the sources change. PatchBuild compares the
 * two and writes to a delivery folder, from which Install unpacks files by the patch's own
 * records. Further tests cover the names that scripts use, the signed list of servers and hotfix
 * envelopes.
 */
using System.Text;
using System.Text.Json.Nodes;
using Builder;
using Client.Content;
using Client.Game;
using Client.Scripts;
using Delivery;
using Engine.Scenes;
using Kit;
using Tq5.Security;
using TQ5.EdgeGuard;

namespace Kit.Tests;

/// <summary>A patch out of two builds, unpacked where a launcher would put it: the game then is the new one.</summary>
public sealed class PatchBuildTests : ResourceTest {
    string Shipped => Folder + "/shipped";

    /// <summary>
    /// ContentTree.Write goes last because it covers the finished files in "out"; a test that
    /// changes them afterwards has to call it again.
    /// </summary>
    void Publish() {
        Put("builtin/AppVersion.txt", "1.1");
        Assert.Empty(Build());
        ContentTree.Write(Folder + "/out");
    }

    /// <summary>
    /// Relative paths keep the folders in shape. Files of the same name are replaced, but others
    /// already in the target stay.
    /// </summary>
    static void Copy(string from, string to) {
        foreach (string file in Directory.GetFiles(from, "*", SearchOption.AllDirectories)) {
            string target = Path.Combine(to, Path.GetRelativePath(from, file));
            Directory.CreateDirectory(Path.GetDirectoryName(target)!);
            File.Copy(file, target, true);
        }
    }

    // By the records alone, as a download would.
    List<string> Install(DeliveryTree tree, uint patch) {
        string packages = tree.PackageFolder(1, patch), list = Folder + "/list.data";
        AndroidQaCdnUpdates.ExtractPatchMetadata(File.ReadAllBytes(packages + "/remotePatchMeta.data"), list);
        var records = new PatchMetaContainer();
        records.Load(list, false, "test");
        // Ordinal order of the package names puts the manifest and its signature first, which the
        // caller's Take(2) relies on.
        var all = records.PathMetaSummaries.Keys.Select(name => records.DeserializePatchMeta(name)!)
            .OrderBy(static record => record.PackageName, StringComparer.Ordinal).ToList();
        foreach (var record in all) {
            // A record names a slice of its package by offset and size; AsSpan throws if the
            // package is shorter than that.
            byte[] data = File.ReadAllBytes(Path.Combine(packages, record.PackageName)).AsSpan((int)record.Offset, (int)record.FileSize).ToArray();
            ChecksumUtils.CalculateChecksum(data, 0, data.Length, out ulong checksum1, out ulong checksum2);
            Assert.Equal((record.Checksum1, record.Checksum2), (checksum1, checksum2));
            string file = Path.Combine(Folder, "patch", record.FileName);
            Directory.CreateDirectory(Path.GetDirectoryName(file)!);
            File.WriteAllBytes(file, data);
        }
        records.Clear();
        File.WriteAllText(Folder + "/patch/Version.txt", $"1.1.{patch}");
        return all.ConvertAll(static record => record.FileName);
    }

    [Fact]
    public void Players_get_what_is_different_and_nothing_else() {
        Put("game/harbour/sign.txt", "Lantern Bay");
        Put("game/harbour/song.txt", "la la");
        Put("game/harbour/pier.scene.json", """{ "objects": [ { "name": "Plank" } ] }""");
        Put("scripts/town/lantern.lua", "return 'red'");
        Put("scripts/town/gull.lua", "return 'caw'");
        Publish();
        Copy(Folder + "/out", Shipped);

        Put("game/harbour/sign.txt", "Harbour of Lights");
        Put("game/harbour/pier.scene.json", """{ "objects": [ { "name": "Plank" }, { "name": "Rope" } ] }""");
        Put("scripts/town/lantern.lua", "return 'blue'");
        Publish();
        var tree = new DeliveryTree(Folder + "/delivery");
        // Writing a patch uses up its number: NextPatch gives 1 here and 2 after Write.
        Assert.Equal(1u, tree.NextPatch(1));
        var build = new PatchBuild(tree, new PatchKeys(), ShippedContent.Of(Shipped), Folder + "/out");
        Assert.Equal("1.1.1", build.Write(1));
        Assert.Equal(2u, tree.NextPatch(1));

        // The feed is the one that games accept.
        LauncherConfig.UpdateBuildConfig("town_server", "bay.example");
        string place = AndroidQaCdnUpdates.ConfigUrls[0];
        // The path of the config address is also the feed's path under the delivery folder, so the
        // file is found from the address that a game would ask.
        string feed = AndroidQaCdnUpdates.WithPlaces(File.ReadAllText(Folder + "/delivery" + new Uri(place).AbsolutePath), place);
        // Has to be read before Shipped is moved to "out" below.
        string digest = File.ReadAllText(Path.Combine(Shipped, ContentTree.DigestFile));
        feed = feed.Replace(Product.Identifier, Engine.App.Options.Identifier);
        Assert.True(AndroidQaCdnUpdates.Validate(feed, "na", digest, "1.1.0", out string reason), reason);
        LauncherConfig.UpdateBuildConfig("town_server", "");

        // The game as it was shipped, with the patch.
        Directory.Delete(Folder + "/out", true);
        Directory.Move(Shipped, Folder + "/out");
        Restart();
        // Still the old text, which shows that the new one further down comes from the patch and
        // not from the build.
        Assert.Equal("Lantern Bay", Resources.LoadStringFromFile("sign.txt"));
        var files = Install(tree, 1);
        Assert.Equal([PatchPathRules.ManifestFileName, PatchPathRules.SignatureFileName], files.Take(2));
        Assert.Contains("LuaOverride/lantern.lua", files);
        // The manifest and signature leave three files for the three changed sources; a sixth
        // would mean that something unchanged was sent.
        Assert.Equal(5, files.Count);
        Restart();
        Assert.Equal(("Harbour of Lights", "la la"), (Resources.LoadStringFromFile("sign.txt"), Resources.LoadStringFromFile("song.txt")));
        Assert.False(Load("pier.engine").IsError);
        Assert.NotNull(Scene.FindObject("Rope"));
        Assert.NotEqual(Resources.LoadLuaBytesFromFile("town.gull"), Resources.LoadLuaBytesFromFile("town.lantern"));
    }

    /// <summary>
    /// The releases differ in the text of one sign, so each has its own content tree. Patching with
    /// one release has to reach the games whose content, as shipped or last patched, is different.
    /// </summary>
    [Fact]
    public void A_patch_is_for_every_game_that_was_given_out() {
        string delivery = Folder + "/delivery";
        for (int release = 1; release <= 3; release++) {
            Put("game/harbour/sign.txt", $"release {release}");
            Publish();
            Copy(Folder + "/out", $"{Folder}/game {release}/content");
        }
        Run("open", 1);                                 // as a release does
        Assert.Equal([(1, true)], Patch(2));            // a game of the second one has it all
        Assert.Equal([(1, true), (2, true)], Patch(3));
        // Going back to release 1 needs a new version even for its own games, since the two
        // patches before had moved them to the content of 2 and then 3.
        Assert.Equal([(1, true), (2, true), (3, true)], Patch(1));

        void Run(string command, int release) => Assert.Equal(0, Making.Run(command, new Arguments([$"{Folder}/game {release}", "--folder", delivery])));

        // The games that get a new version, by their releases.
        List<(int, bool)> Patch(int release) {
            var before = Versions();
            Run("patch", release);
            // Pairs known before the command are taken out, so a release is listed only if its
            // feed got another patch number.
            return [.. Versions().Except(before).Select(static feed => (feed.Release, feed.Patch > 100_000)).Order()];
        }

        HashSet<(int Release, uint Patch)> Versions() {
            var found = new HashSet<(int, uint)>();
            for (int release = 1; release <= 3; release++) {
                string tree = ShippedContent.Of($"{Folder}/game {release}/content").Tree;
                if (DeliveryTree.FeedOf(delivery + "/android/rodavadezov2689684/na-full-en-r1/clientconfig.json", tree) is not { } feed) continue;
                string latest = (string)JsonNode.Parse(File.ReadAllText(feed))!["data"]!["client_config"]!["latest_version"]!;
                if (LauncherUtils.ParseVersion(latest, out _, out _, out uint patch)) found.Add((release, patch));
            }
            return found;
        }
    }

    /// <summary>
    /// A patch holds scripts under their bare file names, as in "LuaOverride/lantern.lua", so two
    /// called lantern.lua would collide there. The build itself accepts them; it is the patch that
    /// is refused.
    /// </summary>
    [Fact]
    public void Nothing_is_published_that_can_not_come() {
        Put("scripts/town/lantern.lua", "return 'red'");
        Put("scripts/shows/lantern.lua", "return 'a lantern'");
        Publish();
        Copy(Folder + "/out", Shipped);
        Put("scripts/town/lantern.lua", "return 'blue'");
        Put("scripts/town/gull.lua", "return 'caw'");
        Publish();
        var refused = Assert.Throws<InvalidDataException>(() =>
            new PatchBuild(new(Folder + "/delivery"), new PatchKeys(), ShippedContent.Of(Shipped), Folder + "/out").Write(1));
        Assert.Contains("town/lantern.lua", refused.Message);
        // With the scripts gone their clash can't be the next refusal, which has to name the
        // bundle instead.
        Directory.Delete(Folder + "/out/Recovery/LuaPayload", true);
        File.WriteAllText(Folder + "/out/My island.bundle", "players would refuse all of it");
        ContentTree.Write(Folder + "/out");
        refused = Assert.Throws<InvalidDataException>(() =>
            new PatchBuild(new(Folder + "/delivery"), new PatchKeys(), ShippedContent.Of(Shipped), Folder + "/out").Write(1));
        Assert.Contains("My island.bundle", refused.Message);
        // Both refusals have to come before anything is written, even the folder.
        Assert.False(Directory.Exists(Folder + "/delivery"));
    }

    [Fact]
    public void What_an_older_program_lacks_for_the_scripts_of_a_patch_is_told() {
        Assert.Superset(new HashSet<string> { "Label", "Label.text", ".text", "LightKind.point" }, ScriptNames.Read(ScriptNames.Offered));
        Put("scripts/town/gull.lua", "return function(gull) return gull.Height end");
        Put("scripts/town/sea.lua", "return Tide.Level");
        Offer("Label text", "Tide Level");
        Copy(Folder + "/out", Shipped);

        // Bells are new, and so is that a tide turns. "Height" and "Wing" are of the scripts, though the program has such names by now.
        Put("scripts/town/sea.lua", "local sea = { Wing = 1, bell = Bell.Ring(Tide.Level .. 'Hour') } -- Tide.Moon\nsea.bell:Swing(sea.Wing, Tide.Turn)");
        Offer("Bell Ring Swing Hour", "Label text", "Tide Level Turn Moon Height Wing");
        string notes = Folder + "/notes.txt";
        ShippedContent.Of(Shipped).Write(notes);
        // Bell is a new type and Turn a new member of a known one. Swing is called on a value
        // whose type isn't spelled out, so it stands alone. Hour sits in a string and Moon in a
        // comment, so neither counts as used.
        Assert.Equal(["Bell.Ring", "Swing", "Tide.Turn"], MissingIn(notes));
        // Reading line[0] needs notes without empty lines. With the tabbed lines dropped, no name
        // is reported as missing, yet the patch is still written.
        File.WriteAllLines(notes, File.ReadAllLines(notes).Where(static line => line[0] != '\t'));        // as releases once noted it
        Assert.Empty(MissingIn(notes));

        void Offer(params string[] names) {
            Publish();
            ScriptNames.Write(Path.Combine(Folder, "out", ContentTree.ScriptNamesFile), Folder + "/in/scripts", names);
        }

        List<string> MissingIn(string notes) {
            var build = new PatchBuild(new(Folder + "/delivery"), new PatchKeys(), ShippedContent.Read(notes), Folder + "/out");
            Assert.NotNull(build.Write(1));
            return build.Missing;
        }
    }

    [Fact]
    public void Every_script_of_the_game_can_be_patched() {
        // The first ".." drops the file name and the other three climb from tests/kit/delivery to
        // the root. Moving this source file breaks the path, and the sources must be present where
        // the tests run.
        string scripts = Path.GetFullPath(Path.Combine(SourceFile(), "../../../../content/scripts"));
        // Names are lowered first, so Gull.lua and gull.lua count as the same.
        var files = Directory.GetFiles(scripts, "*.lua", SearchOption.AllDirectories).GroupBy(static file => Path.GetFileName(file).ToLowerInvariant());
        Assert.Empty(files.Where(static same => same.Count() > 1).Select(static same => string.Join(' ', same)));

        // The compiler fills in the default at the call, which gives the path of this source file
        // at build time.
        static string SourceFile([System.Runtime.CompilerServices.CallerFilePath] string file = "") => file;
    }

    [Fact]
    public void Games_take_the_list_of_servers() {
        // Write and Install get the same number, 3. The signature lies beside the list, under the
        // same name with ".sig".
        string list = ServerList.Write(Folder + "/lists", new PatchKeys(), 3, ["10.1.2.3:7001", "[2001:db8::1]:7001"], isStrict: true);
        byte[] key = PatchKey.GetSpki();
        var policy = new EdgePolicy(new("na", Guard.NaKeyId, key, Sha256Util.ToHex(Sha256Util.Hash(key))), null);
        policy.Install(File.ReadAllBytes(list), File.ReadAllBytes(Path.ChangeExtension(list, ".sig")), 3, DateTime.UtcNow, out string? reason);
        Assert.Null(reason);
        // Address and port count together: 7002 is turned away though its address is listed.
        Assert.Equal((true, false), (policy.Admit("10.1.2.3", 7001), policy.Admit("10.1.2.3", 7002)));
        // With isStrict set, a host name in place of an address throws.
        Assert.Throws<FormatException>(() => ServerList.Write(Folder + "/lists", new PatchKeys(), 4, ["lantern-bay:7001"], isStrict: true));
    }

    [Fact]
    public void A_hotfix_opens_with_the_key_of_the_game() {
        // PatchKeys signs and the game's PatchKey opens, so this fails if the two don't belong
        // together. Both calls get the same number, 7.
        byte[] envelope = new PatchKeys().SignHotfix(7, "return 7"u8.ToArray());
        Assert.Equal("return 7", Encoding.UTF8.GetString(SignedLuaHotfix.OpenEnvelope(PatchKey.Get(), envelope, 7, out _)!));
    }
}
