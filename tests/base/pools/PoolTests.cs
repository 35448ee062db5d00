/*
 * Checks the object pool, the list pool, the typed scene node pool and the callback-driven memory
 * pool. The first two are static and hold their content per type argument, so what one test leaves
 * behind would be seen by another test using the same type. The small record classes keep the
 * object pool tests apart, and count the calls that the pool makes to them. The other two pools
 * are ordinary instances, made afresh in their tests.
 */
using Client.Base;
using Engine.Tests;
using Vexmoor.Base;

namespace Base.Tests;

public sealed class PoolTests : EngineTest {
    // Pools exist once a class, so each test has its own.
    class Record : IPool, IDisposable {
        public int Revived, Disposed;
        public void Revive() => Revived++;
        public void Dispose() => Disposed++;
    }

    sealed class Returned : Record;
    sealed class Surplus : Record;
    sealed class Shared : Record;
    sealed class Crowd : Record;

    [Fact]
    public void An_object_returned_twice_is_handed_out_once() {
        var fresh = HObjectPool<Returned>.Pop();
        Assert.Equal(0, fresh.Revived);
        HObjectPool<Returned>.Push(fresh);
        HObjectPool<Returned>.Push(fresh);
        Assert.Same(fresh, HObjectPool<Returned>.Pop());
        Assert.NotSame(fresh, HObjectPool<Returned>.Pop());
        // Making the object did not revive it; taking it out of the pool did, once. The two pushes
        // led to a single Dispose.
        Assert.Equal((1, 1), (fresh.Revived, fresh.Disposed));

        HObjectPool<Returned>.Push(fresh);
        HObjectPool<Returned>.Clear();
        // Clear must also forget which objects were inside, or this push would be refused as a
        // second return and the count would stay 0.
        HObjectPool<Returned>.Push(fresh);
        Assert.Equal(1, HObjectPool<Returned>.GetCount());
    }

    [Fact]
    public void Very_many_keep_their_order_and_none_is_kept_twice() {
        var all = Enumerable.Range(0, 1000).Select(static _ => new Crowd()).ToList();
        // The second round offers objects that are already idle, so it must change neither number
        // nor order.
        for (int i = 0; i < 2; i++) all.ForEach(HObjectPool<Crowd>.Push);
        Assert.Equal(all[..300], Enumerable.Range(0, 300).Select(static _ => HObjectPool<Crowd>.Pop()));
        for (int i = 0; i < 2; i++) all[..300].ForEach(HObjectPool<Crowd>.Push);
        // The pool is a queue: the 700 that stayed inside come out first, then the 300 that were
        // returned later.
        Assert.Equal([.. all[300..], .. all[..300]], Enumerable.Range(0, 1000).Select(static _ => HObjectPool<Crowd>.Pop()));
        Assert.Equal(0, HObjectPool<Crowd>.GetCount());
    }

    /// <summary>
    /// The ratio is applied to what exceeds the target: of 132 idle objects 100 are surplus, a
    /// tenth of them goes, and 122 stay. With a surplus of 1 a tenth would be nothing, yet one
    /// object goes, as it does with a negative ratio. A ratio above 1 takes the surplus and no
    /// more.
    /// </summary>
    [Theory]
    [InlineData(32, 0.1f, 33, 32)]
    [InlineData(32, 0.1f, 132, 122)]
    [InlineData(32, 0.1f, 32, 32)]
    [InlineData(0, 2f, 40, 0)]
    [InlineData(0, -1f, 40, 39)]
    public void Shrinking_drops_the_oldest_of_the_surplus(int target, float ratio, int idle, int left) {
        // The rows of this theory share one static pool, so it must start empty.
        HObjectPool<Surplus>.Clear();
        var all = Enumerable.Range(0, idle).Select(_ => new Surplus()).ToList();
        all.ForEach(HObjectPool<Surplus>.Push);
        HObjectPool<Surplus>.ConfigureShrink(target, 3600, ratio);
        HObjectPool<Surplus>.TryShrink();
        Assert.Equal(idle, HObjectPool<Surplus>.GetCount());        // not due yet

        HObjectPool<Surplus>.ConfigureShrink(target, 0, ratio);
        HObjectPool<Surplus>.TryShrink();
        Assert.Equal(left, HObjectPool<Surplus>.GetCount());
        // With 10 of 132 dropped, the next one out is all[10]: the oldest went first.
        if (left > 0) Assert.Same(all[idle - left], HObjectPool<Surplus>.Pop());
    }

    [Fact]
    public void Threads_never_share_an_object() {
        int clashes = 0;
        Parallel.For(0, 8, _ => {
            for (int i = 0; i < 20000; i++) {
                var mine = HObjectPool<Shared>.Pop();
                // If two threads held the same object, the other one's increment or its write to
                // Disposed could show up between these writes and the comparison below.
                if (Interlocked.Increment(ref mine.Revived) < 0) return;
                int seen = mine.Revived;
                mine.Disposed = i;
                if (mine.Revived != seen || mine.Disposed != i) Interlocked.Increment(ref clashes);
                HObjectPool<Shared>.Push(mine);
            }
        });
        Assert.Equal(0, clashes);
        // Eight loop bodies hold at most one object each at a time, so no more than eight ever
        // need to be made.
        Assert.InRange(HObjectPool<Shared>.GetCount(), 1, 8);
    }

    [Fact]
    public void Lists_come_back_empty_and_large_enough() {
        var small = ListPool<Returned>.Pop(8);
        small.Add(new Returned());
        ListPool<Returned>.Push(small);
        // The list was asked for with room for 8; the pool hands the same one out again and
        // enlarges it to the 32 now wanted.
        Assert.Same(small, ListPool<Returned>.Pop(32));
        Assert.Empty(small);
        Assert.Equal(32, small.Capacity);

        ListPool<Returned>.Push(null);
        ListPool<Returned>.Push(new List<Returned>(1025));
        ListPool<Returned>.Push(new List<Returned>(1024));
        // Null and the list of 1025 were not kept, 1024 being the largest capacity accepted. That
        // is why the Pop after this one gets a new list of the default 16.
        Assert.Equal(1024, ListPool<Returned>.Pop(0).Capacity);
        Assert.Equal(16, ListPool<Returned>.Pop().Capacity);
    }

    [Fact]
    public void A_thread_gives_away_what_its_own_store_cannot_hold() {
        var lists = Enumerable.Range(0, 9).Select(_ => new List<Surplus>()).ToList();
        lists.ForEach(ListPool<Surplus>.Push);
        // Same compares identity, which matters here because all nine lists are empty and would
        // count as equal.
        Assert.Same(lists[8], Waiting.OnOtherThread(static () => ListPool<Surplus>.Pop()));
    }

    [Fact]
    public void A_typed_pool_counts_its_traffic_and_refuses_what_it_has() {
        var pool = new SceneNodePool(typeof(Record));
        var log = new List<string>();
        pool.OnCreateObject = _ => log.Add("create");
        pool.OnGetObject = _ => log.Add("get");
        pool.OnPushObject = _ => log.Add("push");
        pool.OnReleaseObject = _ => log.Add("release");

        var record = pool.GetObject<Record>();
        pool.PushItem(record);
        Assert.Equal("The reference has been released.", Assert.Throws<Exception>(() => pool.PushItem(record)).Message);
        // Returned derives from Record and is refused all the same: the type has to be the pool's
        // own.
        Assert.Equal("Type is invalid.", Assert.Throws<Exception>(() => pool.GetObject<Returned>()).Message);
        Assert.Same(record, pool.GetObject());
        pool.PushItem(record);
        pool.RemoveAll();
        // A newly made object is reported as "create" without a "get", though it counts as a get
        // below. The two refused calls appear neither here nor in the counters.
        Assert.Equal(["create", "push", "get", "push", "release"], log);
        Assert.Equal((0, 2, 2, 1, 1), (pool.m_iUsingReferenceCount, pool.m_iGetObjectCount, pool.m_iPushObjectCount,
            pool.m_iCreateObjectCount, pool.m_iRemoveReferenceCount));
    }

    [Fact]
    public void A_pool_without_a_release_callback_keeps_its_objects() {
        var pool = new UT_MemoryPool<string>();
        Assert.Null(pool.Alloc());
        pool.Init(() => "new", null, 4, 4);
        pool.Dealloc("used");
        // With null as release callback Clear leaves "used" in place, so the first Alloc returns
        // it and the second has to call the factory.
        pool.Clear();
        Assert.Equal(("used", "new"), (pool.Alloc(), pool.Alloc()));
    }
}
