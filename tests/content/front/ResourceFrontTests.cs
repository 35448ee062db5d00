/*
 * Checks the resource front, reads from open file handles, asset tables and the conversion of
 * asset names. The constructor starts a headless App and collects log lines in complaints, so a
 * test can demand silence as well as a certain message. ResMgr.Instance is shared by the tests: it
 * is given the recording Files as its implementation, and Dispose takes that away again.
 */
using Engine;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Tests;

public sealed class ResourceFrontTests : IDisposable {
    readonly List<string> complaints = [];
    readonly string path = Path.GetTempFileName();

    public ResourceFrontTests() {
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = Directory.CreateTempSubdirectory("front-").FullName });
        // Subscribed after the start, so that lines logged while App starts do not count as
        // complaints.
        Log.Written += Note;
    }

    void Note(string text, string stack, LogKind kind) => complaints.Add(text);

    public void Dispose() {
        // The front outlives the test, and the forwarding test begins by expecting that it has no
        // implementation.
        ResMgr.Instance.Init(null);
        Log.Written -= Note;
        string folder = App.Options.PersistentFolder!;
        App.Stop();
        Directory.Delete(folder, true);
        File.Delete(path);
    }

    /// <summary>
    /// Records requests instead of loading. The view it returns has length 2, which lets the test
    /// recognise it when it comes back, but its memory must not be read.
    /// </summary>
    sealed class Files : IVexaResManagerImpl {
        public readonly List<string> Asked = [];

        public IVexaResHandle CreateAssetAsync(string path, Action<IVexaResHandle>? callback, EVexaResType type) { Asked.Add($"{type} {path}"); return null!; }
        public IVexaResHandle CreateUnmanagedDataViewAsync(string name, Action<UnmanagedDataView>? callback) { Asked.Add(name); return null!; }
        public UnmanagedDataView CreateUnmanagedDataView(string name) { Asked.Add(name); return new(1, 2); }
        public void DestroyUnmanagedDataView(ref UnmanagedDataView view) => Asked.Add($"back {view.length}");
        public IVexaResLoader CreateLoader(string name) { Asked.Add(name); return null!; }
    }

    [Fact]
    public void The_front_forwards_or_says_that_nobody_is_there() {
        var front = ResMgr.Instance;
        Assert.Null(front.CreateUnmanagedDataViewAsync("a", _ => Assert.Fail("called back")));
        Assert.True(front.LoadUnmanagedDataView("a").IsNull());
        Assert.Equal(["Res manager not initialized", "Res manager not initialized"], complaints);
        var files = new Files();
        front.Init(files);
        front.CreateAssetAsync("Town_Resources.asset", null, EVexaResType.Asset);
        front.CreateUnmanagedDataViewAsync("Town_core.zksf", null);
        front.RecycleUnmanagedDataView(front.LoadUnmanagedDataView("Town.vsf"));
        // The two asynchronous calls pass the name on in lower case, while LoadUnmanagedDataView
        // leaves "Town.vsf" as it was written.
        Assert.Equal(["Asset town_resources.asset", "town_core.zksf", "Town.vsf", "back 2"], files.Asked);
    }

    [Fact]
    public unsafe void OpenFilesComeWholeOrNotAtAll() {
        File.WriteAllText(path, "0123456789");
        nint file = FileStreamNI.OpenFile(path, 0);
        var view = FileHandleBufferUtils.CreateUnmanagedDataView(file, 10);
        Assert.Equal("0123456789", FileStreamNI.PtrToUTF8String(view.pointer, view.length));
        Assert.True(FileHandleBufferUtils.CreateUnmanagedDataView(file, 11).IsNull());
        // From 7 there are 3 of the 10 bytes left. This call reports a short read by its count and
        // logs nothing, unlike the asynchronous one below.
        Assert.Equal(3, FileHandleBufferUtils.ReadToBuffer(file, 7, view.pointer, 10));
        Assert.Empty(complaints);

        Assert.Equal([true, false, false], new[] { (0, 10), (5, 10), (10, 10) }.Select(read => {
            // The reads share one handle and its position, so each must have finished before the
            // next seek moves it.
            FileStreamNI.SeekTo(file, read.Item1, 0);
            using var done = new ManualResetEventSlim();
            bool result = false;
            FileHandleBufferUtils.ReadToBufferAsync(file, view.pointer, read.Item2, whole => { result = whole; done.Set(); });
            done.Comes();
            return result;
        }));
        App.RunFrames(1);                               // brings the worker's lines
        // Just one line for two failures: the read from 5 got 5 of 10 bytes and says so, while the
        // read from 10 got none and fails silently.
        Assert.Equal("读取文件数据不完整: 期望 10 字节，实际读取 5 字节", Assert.Single(complaints));
        FileHandleBufferUtils.ReleaseUnmanagedDataView(ref view);
        FileStreamNI.CloseFile(file);
    }

    [Fact]
    public void Assets_stand_at_their_index() {
        CustomAssets some = new() { Name = "some" }, more = new() { Name = "more" };
        some.assets = [new() { index = 0, asset = more }, new() { index = 5, asset = some }];
        var list = new List<EngineObject?>();
        some.ApplyTo(list);
        // The empty list grows to six places, with null in the gaps between index 0 and 5.
        // Applying the same table again complains once for each of the two places already taken.
        Assert.Equal([more, null, null, null, null, some], list);
        Assert.Empty(complaints);
        some.ApplyTo(list);
        Assert.Equal(2, complaints.Count);
        // Index 9 lies beyond the list and is passed over; index 0 is cleared although its entry
        // names no asset.
        more.assets = [new() { index = 9 }, new() { index = 0 }];
        more.RemoveFrom(list);
        Assert.Equal([null, null, null, null, null, some], list);
        Assert.Same(more, some.GetAsset<CustomAssets>(0));
        Assert.Null(some.GetAsset<CustomAssets>(2));
        // GetAsset counts positions in the assets array, not the index of an entry: position 1
        // holds the asset of index 5. Past the end it gives null.
        Assert.Same(some, some.GetAsset<EngineObject>(1));
        // A table whose entries hold no asset counts as empty, as that of more does with two
        // entries.
        Assert.Equal((false, true), (some.IsEmpty(), more.IsEmpty()));
        some.DestroyNow();
        more.DestroyNow();
        Assert.True(some.IsEmpty());
    }

    [Theory, InlineData("Art/Town/Door.PREFAB", "door.prefab"), InlineData("art/", ""), InlineData(null, "")]
    public void Assets_are_asked_for_by_their_file_name(string? path, string name) => Assert.Equal(name, ExporterUtility.ConverToAssetPath(path));
}
