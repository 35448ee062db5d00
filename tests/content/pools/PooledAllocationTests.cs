/*
 * Drives UT_PrefabPoolManager with a loader that delivers when told. A request passes three
 * stages: AllocAsyncToID or AllocAsyncToSceneNode returns a number, Shelf.Deliver makes the copy,
 * and UpdateLogic runs the callback. Tests step in between these stages, giving copies back,
 * destroying them or asking for more. The pool finds the shelf and the parent of idle copies
 * through static CoreSetting fields, which the constructor sets and Dispose clears.
 */
using System.Collections;
using Client.Content;
using Engine;
using Engine.Scenes;
using Vexmoor.Base;
using Kind = Client.Content.UT_PrefabPoolManager.PrefabType;

namespace Client.Tests;

/// <summary>Copies of templates by number: how many come a frame, and what becomes of those that go.</summary>
public sealed class PooledAllocationTests : Engine.Tests.EngineTest {
    // Delivers what it is asked for when the test says so.
    sealed class Shelf : IResourceLoad {
        public readonly Dictionary<long, SceneObject> Objects = [];
        public readonly List<(long Id, string Name, Action<long> Call)> Asked = [];
        public Func<string, SceneObject> Make = static name => new(name);
        long last;
        (long Id, string, Action<long>) coming;

        /// <summary>
        /// Numbers start at 1, and 0 tells the pool that the request was refused; nothing is queued
        /// then.
        /// </summary>
        public long PoolLoadUObjectAsync(string assetName, Action<long>? callBack, bool defaultActiveValue) {
            if (assetName == "refused") return 0;
            Asked.Add((++last, assetName, callBack!));
            return last;
        }

        public void Deliver(bool empty = false) {
            // Counting down from the requests present at the beginning keeps Deliver finite even
            // when callbacks ask for more.
            for (int left = Asked.Count; left > 0 && Asked.Count > 0; left--) {
                // The request stays in Asked while its copy is made, because the copy may come
                // alive and give up its own number. UnLoadUObjectByID then clears coming, so the
                // copy is destroyed and its callback left out. Hence the removal by number too:
                // the list may have changed meanwhile.
                var (id, name, call) = coming = Asked[0];
                if (!empty && Make(name) is var made) {
                    if (coming.Id == id) Objects[id] = made; else made.DestroyNow();            // given up as it came alive
                }
                Asked.RemoveAll(a => a.Id == id);
                if (coming.Id == id) call(id);
            }
        }

        public EngineObject? GetIDObject(long id) => Objects.GetValueOrDefault(id);
        /// <summary>
        /// Covers a copy at any stage: delivered, waiting or just being made. It leaves Objects
        /// before it is destroyed, since its OnDisabled may call back into the pool.
        /// </summary>
        public void UnLoadUObjectByID(long id) {
            if (Objects.Remove(id, out var instance)) instance.DestroyNow();
            Asked.RemoveAll(a => a.Id == id);
            if (coming.Id == id) coming = default;
        }
        public object? GetDataObjById(long id) => null;
        public T? GetIDObjectByType<T>(long id) where T : class => null;
        public IEnumerator LoadSceneResAsync(string sceneName, int sceneMode, Action<float>? state, Action<object>? callback) { yield break; }
        public byte[]? LoadUserData(string name) => null;
        public long LoadUObjectToID(string assetName, Action<long>? callback) => 0;
        public long LoadUObjectToID(string assetName, int type, Action<long>? callback) => 0;
        public long LoadUObjectAsync(string assetName, Action<EngineObject?>? callback) => 0;
        public long AsyncLoadAsset<T>(string resName, Action<T>? action) => 0;
        public void ReleaseAsset(long handlerId) { }
        public void OnLoadCdnFile(string fileName, Action<int>? onProgress, Action<string>? onComplete, string md5) { }
        public void OnLoadCdnFileToPath(string fileName, string savePath, Action<int>? onProgress, Action<string>? onComplete, string md5) { }
        public bool IsFileExist(string fileName) => false;
        public bool IsAssetValid(string fileName) => false;
    }

    readonly Shelf shelf = new();
    readonly UT_PrefabPoolManager pool;

    public PooledAllocationTests() {
        CoreSetting.m_kResourceLoader = shelf;
        CoreSetting.m_kPoolNode = new SceneObject("Idle").Transform;
        pool = new SceneObject().Add<UT_PrefabPoolManager>();
        pool.Init();
    }

    public override void Dispose() {
        pool.UnInit();
        CoreSetting.m_kResourceLoader = null;
        CoreSetting.m_kPoolNode = null;
        base.Dispose();
    }

    [Theory]
    [InlineData(Kind.PT_GFX, 0.2f, new[] { 40, 32, 30, 30, 30, 30, 8 })]
    [InlineData(Kind.PT_MODEL, 0.2f, new[] { 30, 30, 28, 23, 18, 15, 12, 9, 7, 6, 5, 4, 3, 2, 2, 2, 1, 1, 1, 1 })]
    [InlineData(Kind.PT_MODEL, 1f, new[] { 30, 30, 30, 30, 30, 30, 20 })]
    public void Callbacks_are_spread_over_frames(Kind kind, float part, int[] expected) {
        pool.PartPerFrame = part;
        int called = 0;
        for (int i = 0; i < 200; i++) pool.AllocAsyncToID(kind, "spark", _ => called++);
        shelf.Deliver();
        var portions = new List<int>();
        while (called < 200) {
            int before = called;
            pool.UpdateLogic();
            portions.Add(called - before);
        }
        Assert.Equal(expected, portions);
    }

    [Fact]
    public void A_copy_that_came_back_serves_the_next_request_under_its_number() {
        var got = new List<long>();
        long first = pool.AllocAsyncToID(Kind.PT_MODEL, "boat", got.Add);
        shelf.Deliver();
        pool.UpdateLogic();
        pool.DeallocByID(Kind.PT_MODEL, first, false);
        Assert.Equal("Idle", shelf.Objects[first].Transform.Parent!.SceneObject.Name);
        Assert.False(shelf.Objects[first].Active);
        SceneObject? given = null;
        // The number comes back unchanged, and the copy is reserved from this moment: the next
        // request gets a new number though the callback has not run yet.
        Assert.Equal(first, pool.AllocAsyncToSceneNode(Kind.PT_MODEL, "boat", (instance, _) => given = instance));
        long second = pool.AllocAsyncToID(Kind.PT_MODEL, "boat", got.Add);
        Assert.NotEqual(first, second);
        shelf.Deliver();
        pool.UpdateLogic();
        Assert.Same(shelf.Objects[first], given);
        Assert.True(given!.Active);

        // Left alone for long, it goes.
        pool.DeallocByID(Kind.PT_MODEL, first, false);
        // The last argument decides: true destroys the copy at once, false keeps it idle, so that
        // the first alone remains on the shelf.
        pool.DeallocByID(Kind.PT_MODEL, second, true);
        Assert.Equal(first, Assert.Single(shelf.Objects).Key);
        for (int i = 0; i < 700; i++) { App.RunFrames(1); pool.UpdateLogic(); }
        Assert.Empty(shelf.Objects);
    }

    [Fact]
    public void Copies_that_went_with_their_parent_and_callbacks_that_throw_cost_nobody_else() {
        long gone = pool.AllocAsyncToID(Kind.PT_GFX, "spark", static _ => throw new InvalidOperationException("mine"));
        long next = pool.AllocAsyncToID(Kind.PT_GFX, "spark", null);
        shelf.Deliver();
        pool.UpdateLogic();
        Assert.Contains("mine", TakeError());
        pool.DeallocByID(Kind.PT_GFX, gone, false);
        pool.DeallocByID(Kind.PT_GFX, next, false);
        // Destroyed behind the pool's back while idle, as when its parent is destroyed. The pool
        // still knows its number but must not hand it out.
        shelf.Objects[gone].DestroyNow();
        var got = new List<long>();
        Assert.Equal(next, pool.AllocAsyncToID(Kind.PT_GFX, "spark", got.Add));
        // No delivery is needed here, as the copy was idle; the callback still waits for
        // UpdateLogic.
        pool.UpdateLogic();
        Assert.Equal([next], got);
    }

    /// <summary>
    /// Runs Act whenever a copy is switched on or off, which re-enters the pool in the middle of
    /// its own work.
    /// </summary>
    sealed class Imp : Component {
        public static Action? Act;
        protected override void OnEnabled() => Act?.Invoke();
        protected override void OnDisabled() => Act?.Invoke();
    }

    [Fact]
    public void Copies_that_ask_and_give_back_as_they_come_and_go_are_neither_lost_nor_given_out_twice() {
        shelf.Make = static name => new SceneObject(name).Add<Imp>().SceneObject;
        for (int seed = 0; seed < 300; seed++) {
            // A fixed seed repeats the same sequence, so the number in a failure message is enough
            // to replay it.
            var random = new Random(seed);
            List<long> used = [], asked = [];           // somebody has them, or waits for them
            int depth = 0;
            long leaving = 0;
            void Meddle() {
                // Acts one time in three and at most four levels deep, or copies could set each
                // other off without end.
                if (depth > 3 || random.Next(3) > 0) return;
                depth++;
                Act(random.Next(12));
                depth--;
            }
            void Act(int what) {
                // The number enters asked after the call returns, so a callback that ran inside
                // the call would fail the assertion. The pool logs what callbacks throw, which is
                // why such a failure shows in Errors at the end.
                if (what < 5) asked.Add(pool.AllocAsyncToID(Kind.PT_MODEL, what % 2 == 0 ? "imp" : "elf", id => {
                    Assert.True(asked.Remove(id) && !used.Contains(id), $"Sequence {seed} gives {id} out twice, or to nobody");
                    used.Add(id);
                    Meddle();
                }));
                else if (what < 9) {
                    var ours = random.Next(4) > 0 ? used : asked;
                    if (ours.Count == 0) return;
                    // Taken off the list before the pool is called, because the copy's OnDisabled
                    // may meddle and must not find it still held.
                    ours.Remove(leaving = ours[random.Next(ours.Count)]);
                    pool.DeallocByID(Kind.PT_MODEL, leaving, what == 8);
                } else if (what == 9) pool.ClearPoolSceneNode(depth == 0);
                else if (what == 10) pool.DestroyPooledSceneNodeList("imp");
                else if (depth > 0 && !used.Contains(leaving) && !asked.Contains(leaving)) pool.DeallocByID(Kind.PT_MODEL, leaving, false); // once more
                else if (depth == 0) Frame();
            }
            void Frame() {
                shelf.Deliver();
                pool.UpdateLogic();
                App.RunFrames(1);
            }
            Imp.Act = Meddle;
            // Draws of 11 to 15 become 11, so about 5 in 16 steps run a frame and requests get a
            // chance to arrive.
            for (int i = 0; i < 40; i++) Act(random.Next(16) is var what && what > 11 ? 11 : what);
            Imp.Act = null;
            // With the meddling off, these frames bring what is still on its way, after which
            // nobody may be left waiting.
            for (int i = 0; i < 30; i++) Frame();
            Assert.Empty(asked);
            foreach (long id in used) pool.DeallocByID(Kind.PT_MODEL, id, false);
            pool.ClearPoolSceneNode(true);
            // The seed stands on both sides so that a failure shows it.
            Assert.Equal((seed, 0, (0, 0)), (seed, shelf.Objects.Count, pool.Counts));
            // Giving back twice is part of the game and logs this line; other errors count as
            // failures.
            Errors.RemoveAll(static error => error.Contains("can not find pooled sceneNode"));
            Assert.Empty(Errors);
        }
    }

    [Fact]
    public void Every_failure_is_told_once_and_leaves_nothing() {
        var got = new List<(SceneObject?, long)>();
        void Note(SceneObject? instance, long id) => got.Add((instance, id));
        long one = pool.AllocAsyncToSceneNode(Kind.PT_GFX, "", Note), two = pool.AllocAsyncToSceneNode(Kind.PT_GFX, "refused", Note);
        // Requests that fail at once get negative numbers, counting down, so they cannot be
        // mistaken for those of the shelf.
        Assert.Equal(one - 1, two);
        Assert.True(one < 0);
        Assert.Contains("ResName IsNullOrEmpty", TakeError());
        pool.AllocAsyncToSceneNode(Kind.PT_GFX, "missing", Note);
        shelf.Deliver(empty: true);
        Assert.Contains("is failed", TakeError());
        pool.UpdateLogic();
        // Callbacks of failures receive -1, not the negative number that the request returned.
        Assert.Equal([(null, -1L), (null, -1L), (null, -1L)], got);

        // Destroyed by others while its callback waits, and given up before it came.
        long lost = pool.AllocAsyncToSceneNode(Kind.PT_GFX, "spark", Note), given = pool.AllocAsyncToSceneNode(Kind.PT_GFX, "smoke", Note);
        shelf.Deliver();
        shelf.Objects[lost].DestroyNow();
        pool.DeallocByID(Kind.PT_GFX, given, false);
        pool.UpdateLogic();
        // Of the two, one more callback came: a request given up beforehand is not told. Its copy
        // is not kept idle either, in spite of the false.
        Assert.Equal(4, got.Count);
        Assert.Empty(shelf.Objects);
        pool.DeallocByID(Kind.PT_GFX, lost, false);
        Assert.Contains("can not find pooled sceneNode", TakeError());

        // Still on its way at the end of all: whoever ends later may give it up.
        long late = pool.AllocAsyncToSceneNode(Kind.PT_GFX, "spark", Note);
        // Dispose calls UnInit again afterwards, so a second call has to be harmless.
        pool.UnInit();
        pool.DeallocByID(Kind.PT_GFX, late, false);
        Assert.Empty(Errors);
    }
}
