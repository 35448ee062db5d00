/*
 * Writes a small manifest in several forms, reads it back and compares, and checks how a slot
 * deals with damage, with a newer slot and with the files on the disk. Most tests start from Slot,
 * whose two bundles have known names, sizes and links; Manifest wraps it in memory, while ByIndex
 * stores it as two files. AppConst.ABPath is static, so the constructor points it into a writable
 * folder of the FileWorld, and Dispose restores it. What the tested code complains of is read from
 * that same world.
 */
using System.IO.Compression;
using Base.Tests;
using Engine;
using Vexmoor;
using Vexmoor.ZkAsset;
using ZkAsset;

namespace Client.Tests.Older;

public sealed class ManifestTests : IDisposable {
    readonly FileWorld world = new();
    readonly string? before = AppConst.ABPath;

    public ManifestTests() => AppConst.ABPath = Directory.CreateDirectory(world.Writable + "/abs").FullName;

    public void Dispose() {
        AppConst.ABPath = before!;
        world.Dispose();
    }

    static readonly string[] lamp = ["lamp.prefab", "lamp.png"], song = ["song.ogg"];

    /// <summary>
    /// The first bundle depends on the second, and the second has a variantName that differs from
    /// its name, so that both ways to find a record can be tried. The folder goes before the names
    /// of the first bundle only.
    /// </summary>
    static AssetManifestSlot Slot(string name = "common", string folder = "") {
        FileMeta[] records = [
            new() {
                name = folder + "lamps", variantName = folder + "lamps", md5 = new('a', 32), len = 700, loadType = 14,
                fileNames = lamp, loadTypes = [0, 2], loaded = true
            },
            new() {
                name = "songs.english", variantName = "songs", md5 = new('b', 32), len = 90, loadType = 14, pkgName = "sounds.pkg", offset = 12,
                fileNames = song, loadTypes = [10]
            }
        ];
        return new(name, records, new() { [folder + "lamps"] = ["songs.english"] },
            new() { ["flame.png"] = "lamp.png" }, AssetManifestSlot.NumberNames(records));
    }

    static ResourceManifest Manifest() =>
        new(AppVersion.ConvertNumVersion("1000000000000000003"), new Dictionary<string, AssetManifestSlot> { ["common"] = Slot() });

    /// <summary>
    /// The gzip stream has to be closed before the bytes are taken, since it writes its last part
    /// only then.
    /// </summary>
    static byte[] Packed(byte[] data) {
        var packed = new MemoryStream();
        using (var gzip = new GZipStream(packed, CompressionLevel.Fastest, leaveOpen: true)) gzip.Write(data);
        return packed.ToArray();
    }

    /// <summary>
    /// Only the index is loaded here. The records stay in common.manifest until somebody asks for
    /// one, which lets a test damage or mend that file after the manifest exists.
    /// </summary>
    ResourceManifest ByIndex() {
        var (index, records) = AssetManifestTools.SerializeSlot(Slot(), 7);
        File.WriteAllBytes(AppConst.ABPath + "/common_index.manifest", index);
        File.WriteAllBytes(AppConst.ABPath + "/common.manifest", records);
        return new(7, new Dictionary<string, AssetManifestSlot> { ["common"] = ResourceManifest.LoadSlotManifestIndex("common")! });
    }

    [Theory]
    [InlineData("whole")]
    [InlineData("packed")]
    [InlineData("text")]
    [InlineData("index")]
    public void Every_form_gives_back_what_was_written(string form) {
        byte[] bytes = AssetManifestTools.SerializeToBytes(Manifest());
        var read = form switch {
            "whole" => AssetManifestTools.DeserializeFormBinary(bytes, out _)!,
            "packed" => AssetManifestTools.DeserializeFormBinary(Packed(bytes), out byte[] raw) is { } unpacked && raw.SequenceEqual(bytes) ? unpacked : null!,
            "text" => ResourceManifest.ParseString(Manifest().ToString()),
            _ => ByIndex()
        };
        // The index form is left out, because ByIndex gives its manifest the plain version 7.
        if (form != "index") Assert.Equal("1.0.0.3", read.GetAppVersion().GetShowVersion());
        var slot = (AssetManifestSlot)read.GetSlot("flame.png")!;
        Assert.Equal("lamp.png", slot.GetPath("flame.png"));
        Assert.True(slot.TryGetFileMeta("lamp.png", out var meta));
        Assert.Equal((new string('a', 32), 700u, true), (meta.GetLongName(), meta.len, meta.loaded));
        Assert.Equal(["songs.english"], slot.GetDepend("lamps")!);
        Assert.Equal("songs.english", Assert.Single(read.GetDependBundleInfo("lamps")).abName);
        if (form == "text") return;                     // which has neither kinds nor variants
        var names = new List<string>();
        slot.GetNames("lamp.png", names);
        Assert.Same(Assert.Single(names), slot.TryGetAtlas("flame.png"));       // equal names are one string
        Assert.Equal(LoadType.Sprite, slot.GetLoadTypeByPath("lamp.png"));
        Assert.Equal("songs", slot.GetAbNameByPath("song.ogg"));
        // Asked for by its variantName, the record still tells its full name, songs.english.
        Assert.True(slot.TryGetFileMeta("songs", out var song));
        Assert.Equal(("songs.english", "sounds.pkg", 12u), (song.name, song.pkgName, song.offset));
        // 700 of the lamps and 90 of the songs.
        Assert.Equal(790u, slot.GetTotalSize());
        Assert.Empty(world.Complaints);
    }

    [Fact]
    public void A_damaged_file_gives_none_and_is_named() {
        byte[] bytes = AssetManifestTools.SerializeToBytes(Manifest());
        // Tries each cut from one byte up to one short of the whole, so no place in the format may
        // be read past its end or taken for complete.
        for (int length = 1; length < bytes.Length; length++) {
            Assert.Null(AssetManifestTools.DeserializeFormBinary(bytes[..length], out _));
            Assert.Contains("The manifest manifest is damaged", world.Take()[^1]);
        }
        // A step up, a rooted path, a drive, and a path that goes down once but up twice. Slot
        // puts each straight before "lamps", so the first becomes "../lampslamps"; how it begins
        // is what counts.
        foreach (string name in (string[])["../lamps", "/lamps", "C:\\lamps", "x/../../lamps"]) {
            var bad = new ResourceManifest(1, new Dictionary<string, AssetManifestSlot> { ["common"] = Slot(folder: name) });
            Assert.Null(AssetManifestTools.DeserializeFormBinary(AssetManifestTools.SerializeToBytes(bad), out _));
            Assert.Contains("leaves its folder", world.Take()[^1]);
        }

        var manifest = ByIndex();                       // the index is whole, the file behind it is not
        File.WriteAllBytes(AppConst.ABPath + "/common.manifest", File.ReadAllBytes(AppConst.ABPath + "/common.manifest")[..60]);
        Assert.Null(manifest.GetFileMeta("lamps"));
        // The failed request leaves several complaints, and the third from the end is the one that
        // names the file.
        Assert.Contains("common.manifest", world.Take()[^3]);
        // Called only for the two files that it writes anew. The older manifest object is asked
        // again, so a failed read must not be remembered.
        ByIndex();
        Assert.NotNull(manifest.GetFileMeta("lamps"));  // mended meanwhile
    }

    [Fact]
    public void Makers_slots_come_back_from_text() {
        var slot = new ResourceManifestSlot("common",
            new() { ["lamp.prefab"] = "art/lamp.prefab", ["icons"] = "art/icons.spriteatlasv2" }, new() { ["icons"] = ["A.png", "b.png"] });
        var manifest = new ResourceManifest(1, new Dictionary<string, ResourceManifestSlot> { ["common"] = slot });
        // ReadIndexSlot takes the text without its first line. The sprite was written as "A.png"
        // and is found as "a.png", so case doesn't matter there.
        var read = ResourceManifest.ReadIndexSlot(string.Join('\n', manifest.ToString().Split('\n')[1..]));
        Assert.Equal(("art/lamp.prefab", "art/icons.spriteatlasv2", "icons"), (read.GetPath("lamp.prefab"), read.GetPath("a.png"), read.TryGetAtlas("b.png")));
    }

    [Fact]
    public void A_newer_slot_asks_only_for_what_has_changed() {
        var old = Slot();
        // Both records count as loaded now, so the false expected below can only come from the
        // changed md5, and the lamps must keep their true.
        old.GetFileMetas()[1].loaded = true;
        var newer = Slot();
        newer.GetFileMetas()[1].md5 = new('c', 32);
        var files = new List<FileMeta>();
        old.Merge(newer, files);
        Assert.Equal("songs.english", Assert.Single(files).name);
        Assert.Equal([true, false], old.GetFileMetas().Select(static meta => meta.loaded));
        Assert.True(old.TryGetFileMeta("songs", out var meta));
        Assert.Equal(new('c', 32), meta.md5);
    }

    [Fact]
    public void Files_that_no_record_needs_go_and_equal_ones_stay() {
        var slot = Slot();
        // Both records now share one md5 and so need one file between them.
        var twin = slot.GetFileMetas()[1];
        (twin.md5, twin.loaded) = (slot.GetFileMetas()[0].md5, true);
        string folder = Directory.CreateDirectory(AppConst.ABPath + "/common").FullName;
        // Files in the slot's folder are named by md5. These are empty, so the name alone decides
        // which one stays.
        foreach (string name in (string[])[twin.md5, "left-over"]) File.WriteAllText($"{folder}/{name}", "");
        slot.CheckLocal();
        Assert.All(slot.GetFileMetas(), static meta => Assert.True(meta.loaded));
        Assert.Equal(twin.md5, Path.GetFileName(Assert.Single(Directory.GetFiles(folder))));
    }
}
