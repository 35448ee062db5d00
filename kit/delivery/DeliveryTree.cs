using System.Globalization;
using System.IO.Compression;
using System.Text.Json.Nodes;
using Client.Content;
using Client.Game;

namespace Delivery;

/// <summary>Where players' games look for things below a server: the feed, the packages of each patch, and script hotfixes.</summary>
sealed class DeliveryTree(string folder, string region = "na", string zone = "") {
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

    /// <summary>The last patch changes something in the game that players have installed.</summary>
    public bool HasChanges(uint game) {
        string records = Path.Combine(PackageFolder(game, NextPatch(game) - 1), PatchMetaContainer.FileName);
        if (!File.Exists(records)) return false;
        using var archive = ZipFile.OpenRead(records);
        using var count = new BinaryReader(archive.Entries[0].Open());
        return count.ReadUInt32() > 2;                  // the signed list and its signature are always there
    }

    string FeedFile => Path.Combine(folder, AndroidQaCdnUpdates.FeedOf(AndroidQaCdnUpdates.FolderOf(region), region));

    /// <summary>Whether games hear of any version.</summary>
    public bool HasFeed => File.Exists(FeedFile);

    /// <summary>From now on games hear of this version. Only those with this content take it. Without a patch they are as new as it gets.</summary>
    public void WriteFeed(string version, string baseTree, bool hasPatch = true) {
        Save(new JsonObject {
            ["schema"] = AndroidQaCdnUpdates.Schema, ["region"] = region, ["platform"] = "android", ["application_identifier"] = Product.Identifier,
            ["resource_revision"] = AndroidQaCdnUpdates.Revision, ["base_tree_sha256"] = baseTree,
            ["data"] = new JsonObject { ["client_config"] = new JsonObject { ["latest_version"] = version, ["cdn_list"] = Places(), ["enable_update"] = hasPatch } }
        });
    }

    /// <summary>What was published while the servers were elsewhere is found at these ones.</summary>
    public void Move() {
        if (!HasFeed) return;
        var feed = JsonNode.Parse(File.ReadAllText(FeedFile))!;
        var config = feed["data"]!["client_config"]!;
        if (JsonNode.DeepEquals(config["cdn_list"], Places())) return;
        config["cdn_list"] = Places();
        Save(feed);
    }

    JsonArray Places() => [.. Servers.Select((server, i) => new JsonObject { ["cdn_url"] = $"{server.TrimEnd('/')}/{AndroidQaCdnUpdates.FolderOf(region)}", ["weight"] = Servers.Count - i })];

    void Save(JsonNode feed) {
        string file = FeedFile, made = file + ".new";
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        File.WriteAllText(made, feed.ToJsonString(new() { WriteIndented = true }));
        File.Move(made, file, overwrite: true);
    }
}
