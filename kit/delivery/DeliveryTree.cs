using System.Globalization;
using System.IO.Compression;
using System.Text.Json;
using System.Text.Json.Nodes;
using Client.Content;
using Client.Game;
using Engine;

namespace Delivery;

/// <summary>Where players' games look for things below a server: the feed, the packages of each patch, and script hotfixes.</summary>
sealed class DeliveryTree(string folder, string region = "na", string zone = "") {
    const string New = ".new";

    /// <summary>As players' games reach them, the preferred one first.</summary>
    public IReadOnlyList<string> Servers = ["http://127.0.0.1:8123"];

    /// <summary>Of the region, with a folder for each zone.</summary>
    public string Root => Path.Combine(folder, AndroidQaCdnUpdates.FolderOf(region));

    string Zone => Path.Combine(Root, zone);

    public string PackageFolder(uint game, uint patch) => Path.Combine(Zone, string.Create(CultureInfo.InvariantCulture, $"{game}/P{patch}/Package"));

    public string HotfixFile(int number) => Path.Combine(Zone, string.Create(CultureInfo.InvariantCulture, $"lua_hotfix/{number}/hotfix.lua"));

    /// <summary>One more than the highest that is there. Players take only higher ones.</summary>
    public uint NextPatch(uint game) {
        string patches = Path.GetDirectoryName(Path.GetDirectoryName(PackageFolder(game, 0)))!;
        return Directory.Exists(patches) ? Directory.EnumerateDirectories(patches, "P*").Select(static path => uint.TryParse(Path.GetFileName(path).AsSpan(1), NumberStyles.None, CultureInfo.InvariantCulture, out uint number) ? number : 0).DefaultIfEmpty().Max() + 1 : 1;
    }

    /// <summary>The last patch for games with this content changes something in them.</summary>
    public bool HasChanges(uint game, string baseTree) {
        if (FeedOf(FeedFile, baseTree) is not { } feed || !LauncherUtils.ParseVersion((string)Read(feed)["data"]!["client_config"]!["latest_version"]!, out _, out _, out uint patch)) return false;
        string records = Path.Combine(PackageFolder(game, patch), PatchMetaContainer.FileName);
        if (!File.Exists(records)) return false;
        using var archive = ZipFile.OpenRead(records);
        using var count = new BinaryReader(archive.Entries[0].Open());
        return count.ReadUInt32() > 2;                  // the signed list and its signature are always there
    }

    string FeedFile => Path.Combine(folder, AndroidQaCdnUpdates.FeedOf(AndroidQaCdnUpdates.FolderOf(region), region));

    /// <summary>Whether games with this content hear of any version.</summary>
    public bool HasFeed(string baseTree) => FeedOf(FeedFile, baseTree) != null;

    /// <summary>
    /// The feed that games with this content accept, if there is any: the last one that was written, or one that lies beside it. So players with an
    /// earlier release and those with a newer one have the same server.
    /// </summary>
    public static string? FeedOf(string last, string baseTree) {
        if (!File.Exists(last)) return null;
        string other = $"{last}.{baseTree}";
        return BaseOf(last) == baseTree ? last : File.Exists(other) ? other : null;
    }

    static string BaseOf(string feed) => (string?)Read(feed)["base_tree_sha256"] ?? "";

    static JsonNode Read(string feed) {
        try {
            var all = JsonNode.Parse(File.ReadAllText(feed));
            if (all?["data"]?["client_config"] is JsonObject) return all;
        } catch (Exception e) when (e is JsonException or InvalidOperationException) { }
        throw new InvalidDataException($"{feed} is damaged: put a copy of it back, or take it away and publish the last patch again");
    }

    /// <summary>From now on games hear of this version. Only those with this content take it. Without a patch they are as new as it gets.</summary>
    public void WriteFeed(string version, string baseTree, bool hasPatch = true) {
        bool isOther = File.Exists(FeedFile) && BaseOf(FeedFile) != baseTree;
        if (isOther && hasPatch) File.Copy(FeedFile, $"{FeedFile}.{BaseOf(FeedFile)}", overwrite: true);
        Save(isOther && !hasPatch ? $"{FeedFile}.{baseTree}" : FeedFile, new JsonObject {        // games that don't say what they have go on with the last patch
            ["schema"] = AndroidQaCdnUpdates.Schema, ["region"] = region, ["platform"] = "android", ["application_identifier"] = Product.Identifier,
            ["resource_revision"] = AndroidQaCdnUpdates.Revision, ["base_tree_sha256"] = baseTree,
            ["data"] = new JsonObject { ["client_config"] = new JsonObject { ["latest_version"] = version, ["cdn_list"] = Places(), ["enable_update"] = hasPatch } }
        });
    }

    /// <summary>What was published while the servers were elsewhere is found at these ones.</summary>
    public void Move() {
        if (!File.Exists(FeedFile)) return;
        string name = Path.GetFileName(FeedFile);
        foreach (string file in Directory.GetFiles(Path.GetDirectoryName(FeedFile)!, name + "*")) {
            if (file.EndsWith(New, StringComparison.Ordinal)) continue;
            var feed = Read(file);
            var config = feed["data"]!["client_config"]!;
            if (JsonNode.DeepEquals(config["cdn_list"], Places())) continue;
            config["cdn_list"] = Places();
            Save(file, feed);
        }
    }

    JsonArray Places() => [.. Servers.Select((server, i) => new JsonObject { ["cdn_url"] = $"{server.TrimEnd('/')}/{AndroidQaCdnUpdates.FolderOf(region)}", ["weight"] = Servers.Count - i })];

    static void Save(string file, JsonNode feed) {
        string made = file + New;
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        File.WriteAllText(made, feed.ToJsonString(new() { WriteIndented = true }));
        WholeFile.Replace(made, file);
    }
}
