/*
 * Puts Android delivery feeds through the calls that judge, complete and unpack them, all against
 * two configured content servers. Feed builds an acceptable text from the first content root, and
 * tests spoil one part of it before handing it to Validate, which answers with a bool and a reason
 * that is empty on success. WithPlaces has to run before Validate when a feed gives only a
 * relative address. ExtractPatchMetadata is tested apart from these, on zip archives built in
 * memory.
 */
using System.IO.Compression;
using System.Text;
using Client.Content;
using Engine;
using Engine.Tests;

namespace Client.Tests;

/// <summary>What a delivery feed must say to be accepted, and how the list that it leads to is unpacked.</summary>
public sealed class DeliveryFeedTests : EngineTest {
    const string Server = "https://content.example";
    /// <summary>
    /// Goes both into the feed and into Validate as the expected base, so the two agree unless a
    /// test alters the feed's copy.
    /// </summary>
    static readonly string tree = new('a', 64);

    /// <summary>
    /// xUnit builds a new instance for each case, so both servers are set again before every test.
    /// Their order matters: index 0 is the https one and index 1 the one on this machine.
    /// </summary>
    public DeliveryFeedTests() : base(new AppOptions { Mode = AppMode.Headless, Identifier = "harbour" }) =>
        LauncherConfig.UpdateBuildConfig("content_server", Server + " http://127.0.0.1:81/");

    /// <summary>
    /// With three dollar signs only triple braces interpolate, so single and double ones are plain
    /// JSON. The space before the last brace is needed, as three closing braces in a row would not
    /// compile. The address loses its trailing slash, which lets a case find it by its ending /na
    /// and a quote.
    /// </summary>
    static string Feed(string region) => $$$"""
        {"schema":"tq5-android-cdn/v1","region":"{{{region}}}","platform":"android","application_identifier":"harbour","resource_revision":2689684,"base_tree_sha256":"{{{tree}}}",
         "data":{"client_config":{"latest_version":"1.1.6","cdn_list":[{"cdn_url":"{{{AndroidQaCdnUpdates.ContentRoots(region)[0].TrimEnd('/')}}}"}],"enable_update":true}} }
        """;

    /// <summary>
    /// The columns are region, text to find, its replacement, installed version and expected
    /// reason. Against 1.1.6 an installed 1.1.6 or 1.0.9 passes and 1.1.7 is refused. Replacing
    /// 2689684 also changes the address, yet the channel reason is the one reported. Turning [{
    /// into an empty list plus a key x leaves cdn_list without entries. A range count of 1 passes
    /// for na but not for asia.
    /// </summary>
    [Theory]
    [InlineData("na", "", "", "1.1.6", "")]
    [InlineData("asia", "", "", "1.0.9", "")]
    [InlineData("na", "", "", "1.1.7", "Stale feed would downgrade the installed patch")]
    [InlineData("na", "2689684", "2689685", "", "Android channel or installed base does not match")]
    [InlineData("na", "aaaa\"", "aaab\"", "", "Android channel or installed base does not match")]
    [InlineData("na", "harbour", "island", "", "Android channel or installed base does not match")]
    [InlineData("na", "1.1.6", "1.2.0", "", "Incompatible Android engine or game version")]
    [InlineData("na", "1.1.6", "2.1.0", "", "Incompatible Android engine or game version")]
    [InlineData("na", "/na\"", "/na/\"", "", "")]
    [InlineData("na", "/na\"", "/other\"", "", "Content origin is outside the selected Android region")]
    [InlineData("na", "https://content.example", "http://plain.example", "", "Content origin is outside the selected Android region")]
    [InlineData("na", "[{", "[],\"x\":[{", "", "No Android CDN content origin")]
    [InlineData("na", "\"enable_update\":true", "\"FirstDownloadDynamicRes\":\"1\"", "", "This complete-art channel requires the full patch before login")]
    [InlineData("na", "\"enable_update\":true", "\"DM_EnableMultiRange\":true", "", "Unsupported NA multi-range setting")]
    [InlineData("na", "\"enable_update\":true", "\"DM_MaxMultiRangeCount\":1", "", "")]
    [InlineData("na", "\"enable_update\":true", "\"DM_MaxMultiRangeCount\":2", "", "Unsupported NA range count")]
    [InlineData("asia", "\"enable_update\":true", "\"DM_MaxMultiRangeCount\":1", "", "Client configuration contains a non-update setting")]
    [InlineData("na", "\"enable_update\":true", "\"use_gm\":true", "", "Client configuration contains a non-update setting")]
    public void Only_a_feed_for_this_game_is_accepted(string region, string part, string instead, string installed, string reason) {
        // Replace throws on an empty search text, so cases without a change take the feed as it
        // is.
        string feed = part.Length == 0 ? Feed(region) : Feed(region).Replace(part, instead);
        Assert.Equal(reason.Length == 0, AndroidQaCdnUpdates.Validate(feed, region, tree, installed, out string said));
        Assert.Equal(reason, said);
    }

    /// <summary>For another game on the same machine: it would be refused, and she asked what to do about that.</summary>
    [Fact]
    public void A_patch_of_an_earlier_round_than_she_has_had_is_none() {
        const string counter = "tq5-patch-rollback.txt";
        // The feed offers 1.1.6 and no installed version is passed, so the stored number alone
        // decides: 6 still lets it through, 7 makes it stale.
        foreach ((string highest, string reason) in new[] { ("6", ""), ("7", "Stale feed would downgrade the installed patch") }) {
            PrivateFiles.Write(counter, Encoding.ASCII.GetBytes(highest));
            Assert.Equal(reason.Length == 0, AndroidQaCdnUpdates.Validate(Feed("na"), "na", tree, "", out string said));
            Assert.Equal(reason, said);
        }
    }

    [Fact]
    public void Servers_without_encryption_are_left_out_unless_they_run_here() {
        LauncherConfig.UpdateBuildConfig("content_server", Server + " http://plain.example http://127.0.0.1:81/");
        const string place = "/android/rodavadezov2689684/na/";
        // The roots keep the configured order and end in one slash, whether or not the configured
        // server had one.
        Assert.Equal([Server + place, "http://127.0.0.1:81" + place], AndroidQaCdnUpdates.ContentRoots("na"));
        Assert.Contains("plain.example is left out", TakeError());
        Assert.Equal(Server + "/android/rodavadezov2689684/na-full-en-r1/clientconfig.json", AndroidQaCdnUpdates.ConfigUrls[0]);
        Errors.Clear();
        // Text that is not JSON has to give false, not an exception.
        Assert.False(AndroidQaCdnUpdates.Validate("no feed", "na", tree, "", out _));
    }

    [Theory]
    [InlineData("bay.example", "https://bay.example:8123")]
    [InlineData("bay.example:21000", "https://bay.example:8123")]
    [InlineData("[2001:db8::1]:21000", "https://[2001:db8::1]:8123")]
    [InlineData("2001:db8::1", "https://[2001:db8::1]:8123")]
    [InlineData("", "")]
    public void Patches_are_looked_for_beside_the_town(string town, string server) {
        LauncherConfig.UpdateBuildConfig("town_server", town);
        // The constructor has set content_server, which outranks the town; only after it is
        // emptied below does the town's address count. The town's own port is then replaced by
        // 8123, and a bare IPv6 address gets brackets without its last group being taken for a
        // port.
        Assert.NotEqual(server, LauncherConfig.ContentServers);         // unless somebody says otherwise
        LauncherConfig.UpdateBuildConfig("content_server", "");
        Assert.Equal(server, LauncherConfig.ContentServers);
    }

    [Fact]
    public void A_feed_that_names_no_server_means_its_own() {
        // The address becomes ../na/, which Validate refuses by itself. Resolved against the
        // second config address, it climbs out of that feed's folder and lands in na on the same
        // server.
        string moved = Feed("na").Replace(Server + "/android/rodavadezov2689684/na", "../na/");
        Assert.False(AndroidQaCdnUpdates.Validate(moved, "na", tree, "", out _));
        string whole = AndroidQaCdnUpdates.WithPlaces(moved, AndroidQaCdnUpdates.ConfigUrls[1]);
        Assert.True(AndroidQaCdnUpdates.Validate(whole, "na", tree, "", out string reason), reason);
        Assert.Contains("http://127.0.0.1:81/android/rodavadezov2689684/na/", whole);
        // Broken JSON, a doubled data key and a port that is no number: each must come back
        // unchanged, leaving the refusal to Validate.
        string[] unlucky = ["no feed", moved.Replace("\"data\":", "\"data\":{},\"data\":"), moved.Replace("../na/", "//content.example:81a/na/")];
        foreach (string feed in unlucky) Assert.Equal(feed, AndroidQaCdnUpdates.WithPlaces(feed, AndroidQaCdnUpdates.ConfigUrls[0]));
    }

    [Theory]
    [InlineData("remotePatchMeta.data.temp", 1, 8, true)]
    [InlineData("remotePatchMeta.data.temp", 1, 3, false)]
    [InlineData("remotePatchMeta.data.temp", 2, 8, false)]
    [InlineData("../remotePatchMeta.data.temp", 1, 8, false)]
    public void Metadata_comes_whole_or_not_at_all(string name, int entries, int bytes, bool isSound) {
        var packed = new MemoryStream();
        // The archive must be disposed before its bytes are taken, since that writes the zip
        // directory; the flag keeps the memory stream open. Each entry is closed before the next
        // is created, as create mode allows one open entry at a time.
        using (var archive = new ZipArchive(packed, ZipArchiveMode.Create, true))
            for (int i = 0; i < entries; i++) using (var entry = archive.CreateEntry(name).Open()) entry.Write(new byte[bytes]);
        string file = Path.Combine(TemporaryFolder, "meta", "list.data");
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        File.WriteAllText(file, "before");
        if (isSound) AndroidQaCdnUpdates.ExtractPatchMetadata(packed.ToArray(), file);
        else Assert.Throws<InvalidDataException>(() => AndroidQaCdnUpdates.ExtractPatchMetadata(packed.ToArray(), file));
        // Six is the length of "before": a refused archive must leave the old file as it was.
        Assert.Equal(isSound ? bytes : 6, new FileInfo(file).Length);
        // No temporary file may stay beside the target, on success or on failure.
        Assert.Equal([file], Directory.GetFiles(Path.GetDirectoryName(file)!));
    }
}
