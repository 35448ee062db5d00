/*
 * Writes small bundles into the temporary folder, opens them and checks which assets come out,
 * when they come and when they are released. Write, Text and Sample make the files, and nested
 * asset classes count their own loading and release. Asynchronous loads advance only as the tests
 * run frames or call Finish, so a test can look at the state in between. Other tests damage the
 * files byte by byte and expect a refusal instead of an exception.
 */
using System.Text;
using Engine.Assets;
using Engine.Scenes;

namespace Engine.Tests;

public sealed class BundleTests : EngineTest {
    /// <summary>
    /// Next lets two tables refer to each other. Loaded copies Rows at the moment of OnLoaded, so
    /// it shows that the stored fields were filled before that call.
    /// </summary>
    public sealed class Table : Asset {
        [Stored] public int Rows;
        [Stored] public Table? Next;
        [Stored] public List<TextAsset?> Texts = [];
        public int Loaded, Released;
        protected override void OnLoaded() => Loaded = Rows;
        protected override void OnReleased() => Released++;
    }
    sealed class Number : Asset { public int Value; }
    /// <summary>
    /// Splits reading in two: Decode makes a plain value out of the bytes, and Create wraps it into
    /// an asset. Any length but four throws, which stands for a damaged asset in the test of broken
    /// bundles.
    /// </summary>
    sealed class NumberReader : AssetReader {
        public override Type Kind => typeof(Number);
        public override object Decode(ReadOnlyMemory<byte> data) =>
            data.Length == 4 ? BitConverter.ToInt32(data.Span) : throw new InvalidDataException("expected four bytes");
        public override Asset Create(object decoded) => new Number { Value = (int)decoded };
    }

    /// <summary>
    /// Sixteen characters a hundred times make 1600 bytes that compress well, so a reader that
    /// forgot to unpack would return something else.
    /// </summary>
    static readonly byte[] packed = Encoding.UTF8.GetBytes(string.Concat(Enumerable.Repeat("again and again ", 100)));

    /// <summary>
    /// Returns the path of a finished file, closed by then so that it can be opened. With a value
    /// for before, the bundle starts that many bytes into the file and more bytes follow it, so its
    /// reader can rely neither on the start nor on the end of the file.
    /// </summary>
    string Write(string name, Action<BundleWriter> fill, int before = 0) {
        var writer = new BundleWriter(name);
        fill(writer);
        string path = Path.Combine(TemporaryFolder, name + ".bundle");
        using var file = File.Create(path);
        file.Write(new byte[before]);
        writer.Save(file);
        if (before > 0) file.Write(new byte[100]);              // other files follow in a pack
        return path;
    }

    static void Text(BundleWriter writer, string path, string request, Type kind, string text) => writer.Add(path, request, kind, Encoding.UTF8.GetBytes(text));

    /// <summary>
    /// Five assets with the awkward cases in them: the tables refer to each other in a circle, one
    /// text doesn't exist, and "1f" names both a text and a number.
    /// </summary>
    string Sample(int before = 0) => Write("sample", static w => {
        w.Add("notes/a.txt", "1f", typeof(TextAsset), packed, compress: true);
        Text(w, "tables/first.json", "2f", typeof(Table),
            """{ "type": "Table", "rows": 3, "next": "tables/second.json", "texts": ["notes/a.txt", "notes/none.txt"] }""");
        Text(w, "tables/second.json", "3f", typeof(Table), """{ "type": "Table", "rows": 4, "next": "tables/first.json" }""");
        w.Add("numbers/n.num", "1f", typeof(Number), [7, 0, 0, 0]);
        Text(w, "door.object.json", "door", typeof(ObjectTemplate), """{ "children": [ { "name": "Handle" } ] }""");
    }, before);

    [Theory]
    [InlineData(false, 0)]
    [InlineData(true, 0)]
    [InlineData(false, 1000)]
    [InlineData(true, 1000)]
    public void Assets_come_out_with_all_that_they_refer_to(bool async, int offset) {
        AssetReader.Register(new NumberReader());
        var path = Sample(offset);
        Bundle bundle;
        if (async) {
            var opening = Bundle.OpenAsync(path, offset);
            // Even a small file isn't open before a frame has run, so callers can't count on a
            // result at once.
            Assert.False(opening.IsDone);
            App.RunFrames(1);
            bundle = opening.Result!;
        } else bundle = Bundle.Open(path, offset)!;
        // Loads in the way the current case asks for, so that the same checks hold for both. The
        // asynchronous way must be unfinished at first and complete after a single frame.
        T? Load<T>(string name) where T : Asset {
            if (!async) return bundle.Load<T>(name);
            var load = bundle.LoadAsync(name, typeof(T));
            Assert.False(load.IsDone);
            App.RunFrames(1);
            Assert.Equal((true, 1f), (load.IsDone, load.Progress));
            return (T?)load.Result;
        }
        // Opening the same path and offset again gives the bundle that is already open.
        Assert.Equal(("sample", bundle), (bundle.Name, Bundle.Open(path, offset)));
        var first = Load<Table>("2f")!;
        // The last value closes the circle: the second table's Next is the very object that the
        // load began with, and both had OnLoaded called with their own rows.
        Assert.Equal(("first", 3, 4, first), (first.Name, first.Loaded, first.Next!.Loaded, first.Next.Next));
        Assert.Equal(packed, first.Texts[0]!.Bytes);
        // A reference to nothing leaves null in its place in the list, so the positions of the
        // others hold.
        Assert.Null(first.Texts[1]);
        Assert.Same(first, Load<Table>("2f"));
        Assert.Same(first.Texts[0], Load<TextAsset>("1f"));
        Assert.Equal(7, Load<Number>("1f")!.Value);             // the same name for another kind
        Assert.Equal("Handle", Load<ObjectTemplate>("door")!.Instantiate().Transform.Child(0).Name);
        // The name exists, but for other kinds, which counts as not found.
        Assert.Null(Load<Table>("1f"));
        Assert.Null(Load<Table>("none"));
        Assert.Equal([first, first.Next], Asset.Loaded<Table>());
        // Asking for the base class finds every asset of that name whatever its kind, in the order
        // they were written.
        Assert.Equal(["a", "n"], bundle.LoadAll(typeof(Asset), "1f").Select(a => a.Name));

        // With true the assets go along with the bundle, and each is released once although the
        // tables hold each other. The closed bundle then gives null, and opening the path again
        // makes a new one.
        bundle.Unload(true);
        Assert.Equal((false, false, 1), (first.Alive(), bundle.Alive(), first.Released));
        Assert.Null(bundle.Load<Table>("2f"));
        Assert.Empty(Bundle.All);
        Assert.NotSame(bundle, Bundle.Open(path, offset));
    }

    [Fact]
    public void A_wait_and_an_early_call_bring_the_same_object() {
        var bundle = Bundle.Open(Sample())!;
        var all = bundle.LoadAllAsync(typeof(Table));
        // Asks for a table that the running load is also about to bring. Both must end with one
        // object, or references to it would split between two copies.
        var early = bundle.Load<Table>("3f");
        all.Finish();
        Assert.Equal([early!.Next!, early], all.Result!);
        // With false only the bundle goes, and what was loaded lives on.
        bundle.Unload(false);
        Assert.True(early.Alive());
    }

    /// <summary>Counts what was decoded and isn't an asset yet.</summary>
    sealed class CountingReader : AssetReader {
        /// <summary>
        /// Decode raises Now and Create lowers it, so it is the number of values waiting between
        /// the two, and Most is its peak.
        /// </summary>
        public int Most, Now;
        public override Type Kind => typeof(Number);
        public override object Decode(ReadOnlyMemory<byte> data) { Most = Math.Max(Most, Interlocked.Increment(ref Now)); return 0; }
        public override Asset Create(object decoded) { Interlocked.Decrement(ref Now); return new Number(); }
    }

    [Fact]
    public void Many_large_assets_never_fill_the_memory_at_once() {
        var reader = new CountingReader();
        AssetReader.Register(reader);
        var bundle = Bundle.Open(Write("many", static w => { for (int i = 0; i < 500; i++) w.Add($"{i}.num", $"{i}", typeof(Number), [1]); }))!;
        var load = bundle.LoadAllAsync(typeof(Number));
        Assert.True(App.RunUntil(() => load.IsDone));
        Assert.Equal((500, 0), (load.Result!.Length, reader.Now));
        // Far fewer than the 500 may wait at once, so decoding has to pause until assets have been
        // created out of what is there.
        Assert.InRange(reader.Most, 1, 50);
    }

    [Fact]
    public void What_nobody_holds_is_released() {
        var bundle = Bundle.Open(Sample())!;
        var held = bundle.Load<Table>("2f")!;
        var gone = Drop(bundle);
        Asset.UnloadUnused().Finish();
        Assert.Same(held, bundle.Load<Table>("2f"));
        Assert.False(gone.TryGetTarget(out _));
        // The one release is that of the Marked asset which Drop made. The table is still held by
        // the test and stays untouched.
        Assert.Equal((1, 0), (released, held.Released));
    }

    [Fact]
    public void The_game_goes_on_while_unused_ones_are_looked_for() {
        var bundle = Bundle.Open(Sample())!;
        var held = bundle.Load<Table>("2f")!;
        var gone = Drop(bundle);
        var sweep = Asset.UnloadUnused();
        // One frame later the search may still be running, and a load in the meantime must return
        // the held object and not a second one.
        App.RunFrames(1);
        Assert.Same(held, bundle.Load<Table>("2f"));
        Assert.True(App.RunUntil(() => sweep.IsDone && released == 1));
        Assert.Same(held, bundle.Load<Table>("2f"));
        Assert.False(gone.TryGetTarget(out _));
    }

    [Fact]
    public void What_is_dropped_while_unused_ones_are_looked_for_goes_with_the_next_look() {
        var bundle = Bundle.Open(Sample())!;
        object[] many = [];
        // Each array holds the one before, which makes a chain of a million objects to follow.
        for (int i = 0; i < 1_000_000; i++) many = [many];          // looking through them takes some frames
        for (int round = 0; round < 3; round++) {
            int begun = GC.CollectionCount(0);
            var first = Asset.UnloadUnused();
            // A collection since the start means that the first look is under way. What is dropped
            // after that may be missed by it, so the second request must bring a look of its own
            // instead of sharing the first.
            Assert.True(App.RunUntil(() => GC.CollectionCount(0) > begun));
            var gone = Drop(bundle);
            var second = Asset.UnloadUnused();
            App.RunFrames(1);
            Assert.True(App.RunUntil(() => first.IsDone && second.IsDone));
            Assert.False(gone.TryGetTarget(out _));
        }
        // Keeps the chain reachable through all rounds, as it could otherwise be collected early
        // and the search would be short.
        GC.KeepAlive(many);
    }

    /// <summary>Takes more than a frame may spend on loads, so that the load goes on with the next.</summary>
    public sealed class Slow : Asset { protected override void OnLoaded() => Thread.Sleep(2); }

    [Fact]
    public void What_a_load_has_brought_so_far_is_not_released() {
        Asset.LoadBudget = 1;
        var bundle = Bundle.Open(Write("slow", static w => {
            for (int i = 0; i < 5; i++) Text(w, $"{i}.json", $"{i}", typeof(Slow), """{ "type": "Slow" }""");
        }))!;
        // Two loads want asset 0 at once, so it must reach both results.
        var one = bundle.LoadAsync("0", typeof(Slow));
        var all = bundle.LoadAllAsync(typeof(Slow));
        // A full search runs before each check, while the finished part of a load is held by
        // nothing but the load itself. Were it released, a result would be null or too short.
        Assert.True(App.RunUntil(() => {
            Asset.UnloadUnused().Finish();
            return one.IsDone && all.IsDone;
        }));
        Assert.NotNull(one.Result);
        Assert.Equal(5, all.Result!.Length);
    }

    /// <summary>
    /// The strings are running totals of finished loads after each of five frames. Under the usual
    /// budget one more is done in each of the first three frames and the fourth brings the other
    /// five. A budget of 12 brings all eight in the first.
    /// </summary>
    [Theory]
    [InlineData(false, "1, 2, 3, 8, 8")]
    [InlineData(true, "8, 8, 8, 8, 8")]                 // behind a picture that covers all
    public void What_comes_together_shares_a_few_frames(bool hurried, string expected) {
        if (hurried) Asset.LoadBudget = 12;
        var bundle = Bundle.Open(Write("crowd", static w => {
            for (int i = 0; i < 8; i++) Text(w, $"{i}.json", $"{i}", typeof(Table), """{ "type": "Table" }""");
        }))!;
        var loads = Enumerable.Range(0, 8).Select(i => bundle.LoadAsync($"{i}", typeof(Table))).ToList();
        var done = new List<int>();
        for (int frame = 0; frame < 5; frame++) {
            App.RunFrames(1);
            done.Add(loads.Count(static l => l.IsDone));
        }
        Assert.Equal(expected, string.Join(", ", done));
    }

    static int released;
    sealed class Marked : Asset { protected override void OnReleased() => released++; }

    /// <summary>
    /// Inlining could leave the template in a local of the caller, where it would count as held. As
    /// a separate call it leaves only the weak reference behind.
    /// </summary>
    [System.Runtime.CompilerServices.MethodImpl(System.Runtime.CompilerServices.MethodImplOptions.NoInlining)]
    static WeakReference<Asset> Drop(Bundle bundle) {
        // The counter is static and outlives a test, so it starts anew here.
        released = 0;
        _ = new Marked();
        return new(bundle.Load<ObjectTemplate>("door")!);
    }

    [Fact]
    public void A_bundle_that_ends_anywhere_or_lies_is_refused_in_one_line() {
        AssetReader.Register(new NumberReader());
        var whole = File.ReadAllBytes(Sample());
        string path = Path.Combine(TemporaryFolder, "broken.bundle");
        // Damaged data has two permitted outcomes: it is refused with a single error, or it opens
        // and each of the five assets may fail with one error. An exception out of either fails
        // the test.
        void Try(byte[] data) {
            File.WriteAllBytes(path, data);
            Errors.Clear();
            if (Bundle.Open(path) is { } bundle) {
                bundle.LoadAll(typeof(Asset));
                bundle.Unload(true);
                Assert.True(Errors.Count <= 5);                 // one for each asset at most
            } else Assert.Contains("broken.bundle is no bundle", Assert.Single(Errors));
        }
        for (int length = 0; length < whole.Length; length += 13) Try(whole[..length]);
        var random = new Random(1);
        long before = GC.GetTotalAllocatedBytes();
        for (int i = 0; i < 300; i++) {
            var changed = whole.ToArray();
            // The first 48 bytes are changed one after the other, and then random ones among the
            // last 300. The fixed seed makes a failure repeatable.
            int at = i < 48 ? i : random.Next(whole.Length - 300, whole.Length);
            changed[at] = (byte)random.Next(256);
            Try(changed);
        }
        // A damaged length must not be believed when memory is reserved: all 300 attempts together
        // have to stay below one gibibyte.
        Assert.True(GC.GetTotalAllocatedBytes() - before < 1L << 30);
        Errors.Clear();
        // A missing file, an empty path, a forbidden character and a folder all give null instead
        // of an exception.
        foreach (string none in new[] { "none.bundle", "", "a\0b", TemporaryFolder }) Assert.Null(Bundle.Open(none));
        Assert.Null(Bundle.Open(Sample(), -5));
        Errors.Clear();
    }

    [Fact]
    public void A_kind_that_this_program_lacks_gives_none_and_one_line() {
        var path = Write("odd", static w => w.Add("a.num", "a", typeof(Number), [1]));
        // Latin-1 maps each byte to one character and back, so nothing else changes. The new name
        // is as long as the old one, which keeps lengths and positions in the file valid.
        var data = Encoding.Latin1.GetString(File.ReadAllBytes(path)).Replace("Number", "Nimbus");
        File.WriteAllBytes(path, Encoding.Latin1.GetBytes(data));
        var bundle = Bundle.Open(path)!;
        Assert.Null(bundle.Load<Asset>("a"));
        // The second request must fail as quietly as the first, without a further error.
        Assert.Null(bundle.Load<Asset>("a"));
        Assert.Contains("no asset class \"Nimbus\"", TakeError());
    }

    [Fact]
    public void What_is_built_in_needs_no_bundle() {
        var cube = Asset.BuiltIn<ObjectTemplate>("Cube")!.Instantiate();
        // The name is shared by a template and a mesh, and the requested kind decides which one
        // comes. The template uses the same mesh object that a direct request returns.
        Assert.Equal(Asset.BuiltIn<Graphics.Mesh>("Cube"), cube.Get<Graphics.MeshRenderer>()!.Mesh);
        Assert.Equal("Standard", cube.Get<Graphics.MeshRenderer>()!.Material!.Shader.Name);
        Assert.Null(Asset.BuiltIn<TextAsset>("Cube"));
        cube.Get<Graphics.MeshRenderer>()!.Mesh!.DestroyNow();         // whoever destroys one gets it anew
        Assert.True(Asset.BuiltIn<Graphics.Mesh>("Cube") is { VertexCount: > 0 } again && again.Alive());
        Assert.Empty(Bundle.All);
    }
}
