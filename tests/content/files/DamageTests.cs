/*
 * Feeds damaged copies of built game files to the code that reads them and checks that it copes.
 * PutGame writes a tiny game and builds it, Damage spoils a copy of one file's bytes, and Repeat
 * hands such copies to a test's reader within limits on rounds, time and memory. The bundle test
 * has a loop of its own, since it also counts what still loads. Fixed random seeds make the same
 * input give the same sequence of damage.
 */
using System.Diagnostics;
using Client.Content;
using Engine;
using Format;
using Kit.Tests;
using Vexmoor.Runtime.NewRuntimeSystem;

namespace Client.Tests;

/// <summary>Thousands of damaged files of every kind that the game reads: always an answer, never a crash, an endless loop or gigabytes.</summary>
public sealed class DamageTests : ResourceTest {
    const int Rounds = 400;

    static readonly byte[][] extremes = [
        [0xff, 0xff, 0xff, 0xff], [0, 0, 0, 0x80], [0xff, 0xff, 0xff, 0x7f], [0, 0, 0, 0], [1, 0, 0, 0], [0xf0, 0xff, 0xff, 0x7f]
    ];

    // Flipped bits, extreme numbers, a part cut out or written twice, an early end.
    static byte[] Damage(byte[] whole, Random random) {
        // Works on a copy, so the caller's bytes stay whole for the next round. One to four faults
        // are made, but none once 8 bytes or fewer are left. The result can be empty, or equal to
        // the input, for instance when a byte is replaced by its own value.
        var bytes = whole.ToList();
        for (int faults = random.Next(1, 5); faults > 0 && bytes.Count > 8; faults--) {
            // Half of the faults are then moved into the first 64 bytes, or onto the last byte if
            // the file is shorter than the place drawn.
            int at = random.Next(bytes.Count);
            // Heads and tables matter most.
            if (random.Next(2) == 0) at = Math.Min(bytes.Count - 1, random.Next(64));
            switch (random.Next(5)) {
                case 0: bytes[at] ^= (byte)(1 << random.Next(8)); break;
                case 1: bytes[at] = (byte)random.Next(256); break;
                case 2:
                    // Rounds down to a multiple of four, 14 to 12 for example, so that the number
                    // replaces a whole aligned field instead of parts of two. At the end of the
                    // file it is cut off.
                    at &= ~3;
                    byte[] number = extremes[random.Next(extremes.Length)];
                    for (int i = 0; i < 4 && at + i < bytes.Count; i++) bytes[at + i] = number[i];
                    break;
                // RemoveRange throws if asked for more than is left, hence the Min; a cut near the
                // end thus becomes an early end.
                case 3: bytes.RemoveRange(at, Math.Min(random.Next(1, 40), bytes.Count - at)); break;
                // The piece comes from a random place, not from the one it is put at. ToArray
                // copies it first, as the query would otherwise read the list while it is being
                // changed.
                default: bytes.InsertRange(at, bytes.Skip(random.Next(bytes.Count)).Take(random.Next(1, 40)).ToArray()); break;
            }
        }
        return [.. bytes];
    }

    /// <summary>
    /// Stops after 400 rounds or ten seconds, whichever is first; the time is looked at between
    /// rounds. An exception that read lets through fails the test.
    /// </summary>
    static void Repeat(byte[] whole, Action<byte[]> read) {
        var random = new Random(20);
        var watch = Stopwatch.StartNew();
        for (int i = 0; i < Rounds && watch.Elapsed.TotalSeconds < 10; i++) {
            byte[] damaged = Damage(whole, random);
            // Taken after Damage, so its lists don't count. The counter covers this thread alone
            // and includes memory already collected, so read has to do its work synchronously to
            // be measured.
            long before = GC.GetAllocatedBytesForCurrentThread();
            read(damaged);
            Assert.True(GC.GetAllocatedBytesForCurrentThread() - before < 50_000_000, "far too much memory was asked for");
        }
    }

    /// <summary>
    /// The tests ask for the built names, not these source names: lamp.prefab, pier.engine or
    /// quay.vsf. An empty result from Build is required, or the damage would start from an unsound
    /// file.
    /// </summary>
    void PutGame() {
        Put("town/post.mesh.json", """{ "shapes": [ { "shape": "Box" } ] }""");
        Put("town/wood.json", """{ "type": "Material", "shader": "Standard" }""");
        Put("game/a/lamp.object.json", """{ "components": [ { "type": "MeshRenderer", "mesh": "town/post.mesh.json", "material": "town/wood.json" } ] }""");
        Put("game/a/pier.scene.json", """{ "objects": [ { "name": "Plank" } ] }""");
        Put("game/@120-island/words.txt", "some words");
        Put("game/a/quay.level.json", """
            { "grass": { "mesh": "town/post.mesh.json", "material": "town/wood.json" }, "terrain": { "material": "town/wood.json" },
              "sectors": [ { "size": [20, 4, 20], "subscene": "quay_square", "grass": { "count": 50 },
                             "objects": [ { "mesh": "town/post.mesh.json", "materials": ["town/wood.json"] } ] } ] }
            """);
        Assert.Empty(Build());
    }

    [Theory]
    [InlineData("assetmeta.data")]
    [InlineData("tq5.manifest")]
    [InlineData("dynamic.data")]
    public void Lists_that_are_damaged(string list) {
        PutGame();
        string file = Path.Combine(Vfs, list);
        // The sound bytes are read once, so faults don't pile up from round to round. Whichever
        // list is damaged, all the lookups run, and the other two lists stay intact.
        Repeat(File.ReadAllBytes(file), damaged => {
            File.WriteAllBytes(file, damaged);
            RuntimeConst.SetFolders(Vfs, Folder + "/patch");
            AssetMetaMapper.Instance.Load(true);
            foreach (string name in new[] { "lamp.prefab", "words.txt", "quay.vsf", "nothing" }) {
                // The path is fetched only to make the property work on whatever the damaged list
                // held.
                if (AssetMetaMapper.Instance.GetAssetMeta(name, false) is { } meta) _ = meta.VFSFullPath;
                AssetMetaMapper.Instance.GetAssetMetaByBundleHash(MurmurHash.GetLowerHashCode(name));
            }
            Tq5Manifest.GetDirectDependencies(MurmurHash.GetLowerHashCode("lamp_prefab"));
            DynamicResManager.Instance.Uninit();
            DynamicResManager.Instance.Init();
        });
    }

    [Fact]
    public void Packs_that_are_damaged() {
        PutGame();
        RuntimeConst.SetFolders(Vfs, Folder + "/patch");
        AssetMetaMapper.Instance.Load(true);
        // Looked up once while the lists are sound, so that only the pack's content is wrong
        // below.
        var meta = (BytesFileMeta)AssetMetaMapper.Instance.GetAssetMeta("words.txt", true)!;
        byte[] whole = File.ReadAllBytes(meta.VFSFullPath);
        Repeat(whole, damaged => {
            File.WriteAllBytes(meta.VFSFullPath, damaged);
            RuntimeConst.SetFolders(Vfs, Folder + "/patch");
            // A refusal gives null and counts as 0. Otherwise the length must not exceed the
            // damaged file, whatever size the file claims.
            Assert.True((VFSLoader.LoadBytesFromVFS(meta)?.Length ?? 0) <= damaged.Length);
        });
    }

    [Fact]
    public void Bundles_that_are_damaged() {
        PutGame();
        Restart();
        string bundle = Path.Combine(Vfs, AssetMetaMapper.Instance.GetAssetMeta("pier.engine", true)!.FileName);
        int loaded = 0;
        var random = new Random(3);
        byte[] whole = File.ReadAllBytes(bundle);
        for (int i = 0; i < 60; i++) {
            File.WriteAllBytes(bundle, Damage(whole, random));
            var scene = Load("pier.engine");
            if (!scene.IsError) loaded++;
            // The scene is given up and deferred deletes are carried out before the next round
            // writes the same path, so that no round meets what the last one loaded.
            scene.Dispose();
            Run(3);
            AssetLoader.Instance.HandleDeferredDelete(true);
        }
        // At least one of the 60 rounds must fail, which shows that the damage reaches the loader.
        // The sound bundle must load afterwards, so failures may leave nothing behind that blocks
        // it.
        Assert.InRange(loaded, 0, 59);
        File.WriteAllBytes(bundle, whole);
        Assert.False(Load("pier.engine").IsError);
    }

    [Theory]
    [InlineData("quay_core.zksf")]
    [InlineData("quay.vsf")]
    [InlineData("quay_terrain.vgdf")]
    public void Data_files_that_are_damaged(string name) {
        PutGame();
        Restart();
        // Works in memory, with the reader chosen by the extension and the text thrown away. The
        // three caught exception types count as a proper refusal; another type fails the test.
        Repeat(Resources.LoadByteFromFile(name)!, damaged => {
            // What jobs read without a look was looked at when the layer was opened.
            try { DataFileText.Write(Path.GetExtension(name), damaged, TextWriter.Null); }
            catch (Exception e) when (e is FormatException or IndexOutOfRangeException or ArgumentException) { }
        });
    }

    [Fact]
    public void Lists_of_the_delivery_network_that_are_damaged() {
        PutGame();
        RuntimeConst.SetFolders(Vfs, Folder + "/patch");
        var delivery = new Delivery.DeliveryFolder(Folder + "/delivery");
        delivery.AddGame(Vfs);
        delivery.Write();
        string meta = Folder + "/delivery/remotePatchMeta.data", list = Folder + "/patch/tq5-patch-manifest.json";
        Repeat(File.ReadAllBytes(meta), damaged => {
            File.WriteAllBytes(meta, damaged);
            var records = new PatchMetaContainer();
            records.Load(meta, useMapping: true, "damaged");
            // The keys are copied first, so that decoding may change the container during the
            // loop.
            foreach (int name in records.PathMetaSummaries.Keys.ToArray()) records.GetOrDeserializePatchMeta(name);
            // Lets go of the mapped file before the next round overwrites it.
            records.Clear();
        });
        File.Copy(Folder + "/delivery/tq5-patch-manifest.sig", Folder + "/patch/tq5-patch-manifest.sig");
        byte[] whole = File.ReadAllBytes(Folder + "/delivery/tq5-patch-manifest.json");
        Repeat(whole, damaged => {
            File.WriteAllBytes(list, damaged);
            File.WriteAllText(Folder + "/patch/Version.txt", "1.1.1");
            PatchManifestRuntime.VerifyAtStart([]);
            // The signature stays sound while the list changes, so the path may count as listed
            // only if the bytes are exactly the original ones. They are compared because Damage
            // can return them unchanged.
            Assert.Equal(damaged.AsSpan().SequenceEqual(whole), PatchManifestGate.IsListed("3f/3fac7ff7f2a29163.bundle"));
        });
    }
}
