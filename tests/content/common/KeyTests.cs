/*
 * Pins down small helpers of the resource runtime: path keys, file names, queues, pools and the
 * replacing of files. The keys and names are compared with fixed values, because stored content is
 * looked up by them and a changed result would no longer find it. Errors that the helpers swallow
 * are fetched from the log with TakeError.
 */
using Client.Content;
using Engine;
using Engine.Scenes;
using ZkAsset;
using CallPool = Vexmoor.Runtime.Resource.ObjectPool<System.Text.StringBuilder>;

namespace Client.Tests;

/// <summary>Keys of paths, names of files, and the containers of the resource runtime.</summary>
public sealed class KeyTests : Engine.Tests.EngineTest {
    [Theory]
    [InlineData(null, 0)]
    [InlineData("", 0)]
    [InlineData("startup_bundle", 0xd7d655c26e608f1e)]
    [InlineData("TQShaders", 0x79278a3b691d1020)]
    [InlineData("tqfonts", 0x3fac7ff7f2a29163)]
    public void Keys_are_those_that_content_was_stored_under(string? path, ulong key) => Assert.Equal(key, MurmurHash.GetLowerHashCode(path));

    [Fact]
    public void Only_plain_letters_lose_their_case_and_no_key_takes_memory() {
        // Lower case is applied to A to Z alone, so "Ä" and "ä" give different keys.
        Assert.NotEqual(MurmurHash.GetLowerHashCode("Änne"), MurmurHash.GetLowerHashCode("änne"));
        // At 1,510 characters this is far longer than usual paths, and the expected key comes from
        // lowering just the plain letters by hand.
        string path = "UI/" + new string('Ü', 1500) + ".PREFAB";
        Assert.Equal(MurmurHash.GetLowerHashCode(path.Replace("UI", "ui").Replace("PREFAB", "prefab")), MurmurHash.GetLowerHashCode(path));
        Assert.Equal(0, LeastAllocated(static () => MurmurHash.GetLowerHashCode("UI_Sys_Main_MainMenuWidget.prefab")));
    }

    [Fact]
    public void File_names_tell_the_variant() {
        // The place in the list is the id: 4 is "english", 13 is "pc_hd". Ids 0, 1, 10 and 14 have
        // no variant.
        string?[] expected = [
            null, null, "chinesesimplified", "chinesetraditional", "english", "indonesian", "korean", "thai", "vietnamese",
            "portuguese", null, "hd", "ld", "pc_hd", null
        ];
        for (ushort id = 0; id < expected.Length; id++) Assert.Equal(expected[id], RuntimeUtils.GetVariantNameById(id));
        Assert.True(RuntimeUtils.ParseLanguageDynamicId("English", out ushort english) && english == 4);
        // Holds only if the call returns false and also sets the id to 0.
        Assert.False(RuntimeUtils.ParseLanguageDynamicId("klingon", out ushort none) || none != 0);
        var bundle = new BundleFileMeta { FileNameHash = 0xabcdef, VFSNameHash = 0xabcdef, DynamicResId = 4 };
        Assert.Equal("00/abcdef.bundle.english", bundle.FileName);
        Assert.Equal("00/abcdef.bundle.english", bundle.VFSFileName);
        // A pack has no suffix for its variant. The id goes into the name's number instead: 0xf0
        // with 4 becomes f4.
        Assert.Equal("f4.bytes", new BytesFileMeta { FileNameHash = 1, VFSNameHash = 0xf0, DynamicResId = 4 }.VFSFileName);
        Assert.Equal(SceneMode.Replace, RuntimeUtils.GetLoadSceneMode("GameMain"));
        Assert.Equal(SceneMode.Add, RuntimeUtils.GetLoadSceneMode("town"));
        // The last folder of the root stays in the result, so "/data/VFS" leaves "VFS/a/b" and not
        // "a/b".
        Assert.Equal("VFS/a/b", RuntimeUtils.ResolveFsniPathForAndroid("/data/VFS/a/b", "/data/VFS", false));
    }

    [Fact]
    public void The_queue_serves_by_priority_and_then_by_arrival() {
        var queue = new AssetPriorityPool<FastPriorityQueueNode>();
        FastPriorityQueueNode Put(int priority) {
            var node = new FastPriorityQueueNode { Priority = priority };
            queue.Enqueue(node, priority);
            return node;
        }
        var (a, b, c, d) = (Put(16), Put(512), Put(16), Put(4));
        // The smallest number is served first: 4, then both 16s in the order they came, then 512.
        Assert.Equal([d, a, c, b], queue);
        queue.Remove(a);
        // Removing a node that has already gone must do nothing; the count of 2 below proves it.
        queue.Remove(a);
        queue.Remove(d);
        Assert.Same(c, queue.First);
        Assert.Equal(2, queue.Count);
        queue.Clear();
        Assert.Null(queue.First);
        Assert.False(queue.Contains(b));
    }

    sealed class Broken : IRecycle {
        public void Recycle() => throw new InvalidOperationException("no");
    }

    [Fact]
    public void Pools_keep_so_many_and_survive_what_throws() {
        int destroyed = 0;
        var pool = new CallPool(null, static text => text.Clear(), null, _ => destroyed++, 1, 2);
        var first = pool.Get().Append("old");
        pool.Recycle(first);
        Assert.Same(first, pool.Get());
        Assert.Equal(0, first.Length);
        // The pool is empty here and keeps two at most, so the third one is destroyed.
        for (int i = 0; i < 3; i++) pool.Recycle(new());
        Assert.Equal(1, destroyed);
        var broken = new RecycleObjectPool<Broken>(1, 10);
        var item = broken.Get();
        // Recycle throws inside, which the pool logs instead of passing on. The item isn't kept,
        // so the next Get makes a new one.
        broken.Recycle(item);
        Assert.NotSame(item, broken.Get());
        Assert.Contains("Error recycling object of type Broken: no", TakeError());
    }

    [Fact]
    public void Files_are_replaced_whole_or_not_at_all() {
        string from = TemporaryFolder + "/new", to = TemporaryFolder + "/old";
        File.WriteAllText(from, "new");
        File.WriteAllText(to, "old");
        Assert.True(RuntimeUtils.ReplaceFile(from, to));
        Assert.Equal("new", File.ReadAllText(to));
        // The first call moved the source away, so this one fails after its retries and must leave
        // the target as it was.
        Assert.False(RuntimeUtils.ReplaceFile(from, to));
        Log.Flush();                                    // it waited on another thread
        Assert.Contains("Failed after 3 retries", TakeError());
        Assert.Equal("new", File.ReadAllText(to));
    }

    [Fact]
    public void Kinds_of_the_data_front_are_those_of_the_resource_manager() {
        (Vexmoor.EVexaResType, LoadType)[] kinds = [
            (Vexmoor.EVexaResType.Prefab, LoadType.Prefab), (Vexmoor.EVexaResType.MMapFile, LoadType.MMapFile),
            (Vexmoor.EVexaResType.BData, LoadType.Unknown), ((Vexmoor.EVexaResType)(-1), LoadType.Unknown)
        ];
        // Kinds without a counterpart, and numbers outside the enum such as -1, become Unknown
        // instead of throwing.
        foreach (var (front, own) in kinds)
            Assert.Equal(own, Vexmoor.VexaResManagerImpl.ResTypeToLoadType(front));
    }
}
