using System.Globalization;
using System.IO.Compression;
using System.Text.Json;
using System.Text.Json.Nodes;
using Client.Content;
using Client.Game;
using Engine;
using Tq5.Security;

namespace Delivery;

/// <summary>Where players' games look for things below a server: the feed, the packages of each patch, and script hotfixes.</summary>
sealed partial class DeliveryTree(string folder, string region = "na", string zone = "") {
    const string New = ".new";

    /// <summary>As players' games reach them, the preferred one first. Without any, files lie where the feed comes from.</summary>
    public IReadOnlyList<string> Servers = [];

    /// <summary>Of the region, with a folder for each zone.</summary>
    public string Root => Path.Combine(folder, AndroidQaCdnUpdates.FolderOf(region));

    string Zone => Path.Combine(Root, zone);

    public string PackageFolder(uint game, uint patch) => Path.Combine(Zone, string.Create(CultureInfo.InvariantCulture, $"{game}/P{patch}/Package"));

    public string HotfixFile(int number) => Path.Combine(Zone, string.Create(CultureInfo.InvariantCulture, $"lua_hotfix/{number}/hotfix.lua"));

    /// <summary>Higher than all that are there. Players take only higher ones.</summary>
    public uint NextPatch(uint game) {
        string patches = Path.GetDirectoryName(Path.GetDirectoryName(PackageFolder(game, 0)))!;
        return Directory.Exists(patches) ? Directory.EnumerateDirectories(patches, "P*").Select(NumberOf).DefaultIfEmpty().Max() + 1 : 1;
    }

    static uint NumberOf(string path) =>
        uint.TryParse(Path.GetFileName(path).AsSpan(1), NumberStyles.None, CultureInfo.InvariantCulture, out uint number) ? number : 0;

    /// <summary>The first one of a round that is later than what is here, and than what was made elsewhere: they grow with time.</summary>
    public uint PatchOfNow(uint game) => Math.Max(PatchRound.After(NextPatch(game) - 1), PatchRound.At((uint)(DateTime.UtcNow - first).TotalMinutes));

    static readonly DateTime first = new(2026, 1, 1, 0, 0, 0, DateTimeKind.Utc);

    // ---- the games that players have ----

    string Contents => Path.Combine(folder, "contents");

    /// <summary>From now on patches are made for this one, too.</summary>
    public void Know(ShippedContent content) {
        string file = Path.Combine(Directory.CreateDirectory(Contents).FullName, content.Tree + ".txt");
        if (!File.Exists(file)) content.Write(file);
    }

    /// <summary>The oldest first.</summary>
    public IEnumerable<ShippedContent> Known =>
        Directory.Exists(Contents) ? Directory.EnumerateFiles(Contents, "*.txt").Select(ShippedContent.Read).OrderBy(static content => content.Made) : [];

    /// <summary>
    /// The last patch for such games changes something in them. Or others have had a later one: whoever installs such a game over theirs takes only
    /// higher ones.
    /// </summary>
    public bool HasChanges(ShippedContent content) {
        if (FeedOf(FeedFile, content.Tree) is not { } feed) return false;
        string latest = LatestIn(feed);
        if (!LauncherUtils.ParseVersion(latest, out _, out _, out uint patch)) return false;
        if (PatchRound.Of(patch) < PatchRound.Of(NextPatch(content.Version) - 1)) return true;
        string records = Path.Combine(PackageFolder(content.Version, patch), PatchMetaContainer.FileName);
        if (!File.Exists(records)) return false;
        using var archive = ZipFile.OpenRead(records);
        using var count = new BinaryReader(archive.Entries[0].Open());
        return count.ReadUInt32() > 2;                  // the signed list and its signature are always there
    }

    // ---- the feed ----

    string FeedFile => Path.Combine(folder, AndroidQaCdnUpdates.FeedOf(AndroidQaCdnUpdates.FolderOf(region), region));

    /// <summary>
    /// The feed that games with this content accept, if there is any: the last one that was written, or one that lies beside it. So players with an
    /// earlier release and those with a newer one have the same server.
    /// </summary>
    public static string? FeedOf(string last, string baseTree) {
        if (!File.Exists(last)) return null;
        string other = $"{last}.{baseTree}";
        return BaseOf(last) == baseTree ? last : File.Exists(other) ? other : null;
    }

    // One for each content that something was published for.
    string[] Feeds => !File.Exists(FeedFile) ? []
        : [.. Directory.GetFiles(Path.GetDirectoryName(FeedFile)!, Path.GetFileName(FeedFile) + "*")
            .Where(static one => !one.EndsWith(New, StringComparison.Ordinal))];

    static string BaseOf(string feed) => (string?)Read(feed)["base_tree_sha256"] ?? "";

    static string LatestIn(string feed) => (string)Read(feed)["data"]!["client_config"]!["latest_version"]!;

    static JsonNode Read(string feed) {
        try {
            var all = JsonNode.Parse(File.ReadAllText(feed));
            if (all?["data"]?["client_config"] is JsonObject) return all;
        } catch (Exception e) when (e is JsonException or InvalidOperationException) { }
        throw new InvalidDataException($"{feed} is damaged: put a copy of it back, or take it away and publish the last patch again");
    }

    /// <summary>From now on games with this content hear of this version.</summary>
    public void WriteFeed(string version, string baseTree) {
        if (File.Exists(FeedFile) && BaseOf(FeedFile) is var other && other != baseTree) File.Copy(FeedFile, $"{FeedFile}.{other}", overwrite: true);
        Save(FeedFile, MakeFeed(version, baseTree, region, Places(), hasPatch: true));
    }

    /// <summary>
    /// For games with a content that nothing was published for, when they ask for the feed: they are as new as it gets. None when it isn't the feed that
    /// they ask for.
    /// </summary>
    public static string? NothingNew(string name, string baseTree) =>
        Array.Find(regions, region => name == AndroidQaCdnUpdates.FeedOf(AndroidQaCdnUpdates.FolderOf(region), region)) is { } region
            ? MakeFeed("1.1.0", baseTree, region, PlacesOf(region, []), hasPatch: false).ToJsonString() : null;

    static readonly string[] regions = ["na", "asia"];

    static JsonObject MakeFeed(string version, string baseTree, string region, JsonArray places, bool hasPatch) => new() {
        ["schema"] = AndroidQaCdnUpdates.Schema, ["region"] = region, ["platform"] = "android", ["application_identifier"] = Product.Identifier,
        ["resource_revision"] = AndroidQaCdnUpdates.Revision, ["base_tree_sha256"] = baseTree,
        ["data"] = new JsonObject { ["client_config"] = new JsonObject { ["latest_version"] = version, ["cdn_list"] = places, ["enable_update"] = hasPatch } }
    };

    /// <summary>What a game wants that asks for this file, for the log of an operator.</summary>
    public static string MeaningOf(string name) =>
        name.EndsWith("/clientconfig.json", StringComparison.Ordinal) ? "asks what is new"
        : name.Split('/') is [.., ['P', .. var patch], "Package", _] ? $"fetches patch {patch}"
        : "wants";

    /// <summary>What was published while the servers were elsewhere is found at these ones.</summary>
    public void Move() {
        foreach (string file in Feeds) {
            var feed = Read(file);
            var config = feed["data"]!["client_config"]!;
            if (JsonNode.DeepEquals(config["cdn_list"], Places())) continue;
            config["cdn_list"] = Places();
            Save(file, feed);
        }
    }

    JsonArray Places() => PlacesOf(region, Servers);

    static JsonArray PlacesOf(string region, IReadOnlyList<string> servers) {
        string folder = AndroidQaCdnUpdates.FolderOf(region);
        if (servers.Count > 0)
            return [.. servers.Select((server, i) => new JsonObject { ["cdn_url"] = $"{server.TrimEnd('/')}/{folder}", ["weight"] = servers.Count - i })];
        string fromFeed = Path.GetRelativePath(Path.GetDirectoryName(AndroidQaCdnUpdates.FeedOf(folder, region))!, folder.TrimEnd('/')).Replace('\\', '/');
        return [new JsonObject { ["cdn_url"] = fromFeed + "/", ["weight"] = 1 }];
    }

    void Save(string file, JsonNode feed) {
        string made = file + New;
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        File.WriteAllText(made, feed.ToJsonString(new() { WriteIndented = true }));
        ProgramSettings.GiveToOwner(folder, folder);    // whoever hears of a patch finds files that the server may read
        WholeFile.Replace(made, file);
    }

    static uint PatchIn(string feed) =>
        File.Exists(feed) && LauncherUtils.ParseVersion(LatestIn(feed), out _, out _, out uint patch) ? patch : 0;
}
