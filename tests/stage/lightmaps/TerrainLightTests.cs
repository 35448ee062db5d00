/*
 * Runs the terrain light manager on small files in a temporary folder, with this class standing in
 * for the resource system. Write makes files whose pixels hold their own position and the number
 * of their file, and Header describes them. Manager joins these into a manager whose reports are
 * collected in told. The tests move the view or choose a set, call Update several times, as
 * loading goes on over updates, and compare the bytes of the last reported textures. Files that
 * are cut, missing or do not fit are tried as well.
 */
using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Graphics;
using Engine.Tests;
using Vexmoor;
using Vexmoor.Base;

namespace Stage.Tests;

/// <summary>The stored light of a terrain of 128 metres, a pixel for each, while a view moves over it.</summary>
public sealed class TerrainLightTests : EngineTest, IVexaResManagerImpl {
    const int Side = 128, Page = 8;

    readonly string folder = Directory.CreateTempSubdirectory("light").FullName;
    readonly List<nint> open = [];
    readonly List<(Texture2D? Light, Texture2D? Shadows, Vector4 Place, Vector4 Area)> told = [];
    /// <summary>
    /// The view reads this field on demand, so setting it is all it takes to move.
    /// </summary>
    Vector3 place;
    /// <summary>
    /// Files and headers are both made from this, so a test that changes it must write the files
    /// again before it asks for headers.
    /// </summary>
    int side = Side;
    TerrainLightmapLoadStrategyInfo strategy = new() { renderUsefulMeter = 16, minUpdateMeter = 4, textureWrapMode = TextureWrap.Repeat };

    public TerrainLightTests() {
        // Managers get their files through ResMgr, so this must be set before one is made.
        ResMgr.Instance.Init(this);
        WorldStreamFacade.Instance.CreateView(true).ViewPositionFunc = () => place;
        StreamingLog.IsEnableLog = true;
        Write("light.vtlf", 0);
        Write("shadow.vtlf", 1);
        Write("evening.vtlf", 2);
    }

    public override void Dispose() {
        WorldStreamFacade.Instance.RemoveAllViews();
        ResMgr.Instance.Init(null);
        StreamingLog.IsEnableLog = false;
        // The files must be closed before the folder goes, since some systems won't delete an open
        // file.
        foreach (nint file in open) FileStreamNI.CloseFile(file);
        Directory.Delete(folder, true);
        base.Dispose();
    }

    // Each pixel tells where it lies, and in which file.
    void Write(string name, byte number) {
        using var file = File.Create(Path.Combine(folder, name));
        int pages = side / Page;
        // Pixels are stored page by page, not row by row. With 16 pages to a row, page 17 is at
        // column 1, row 1, and its pixel 10 is at x = 8 + 2 and y = 8 + 1. Positions fit in a byte
        // up to a side of 256.
        for (int page = 0; page < pages * pages; page++)
            for (int i = 0; i < Page * Page; i++) file.Write([(byte)(page % pages * Page + i % Page), (byte)(page / pages * Page + i / Page), number, 255]);
    }

    /// <summary>
    /// A block is one pixel of 4 bytes, so a page has 256 bytes. The path has folders and capitals
    /// that the files on disk lack: the loader has to ask for the bare name in small letters.
    /// </summary>
    TerrainLightmapDataHeader Header(string name) => new() {
        textureFormat = (int)TextureFormat.Rgba8, MipMapCount = 1, MipMapOffsets = [0], blockBytesPath = "Made/At/" + name, rawLMST = new(1, 1, 0, 0),
        realResolutionX = side, realResolutionY = side, paddingResolutionX = side, paddingResolutionY = side,
        fullPageCountX = side / Page, fullPageCountY = side / Page,
        blockSizeBytes = 4, blockWidth = 1, blockHeight = 1, blockCountX = side, blockCountY = side, pageBlockCountX = Page, pageBlockCountY = Page
    };

    /// <summary>
    /// Every set of light gets the same shadow file, whose number is 1.
    /// </summary>
    TerrainLightmapManager Manager(params TerrainLightmapDataHeader[] lights) {
        var manager = new TerrainLightmapManager(new() {
            terrainLightmapInfo = [.. lights.Select(l => new TerrainLightmapInfo { lightmapDataHeader = [l], shadowmaskDataHeader = [Header("Shadow.vtlf")] })],
            terrainGridInfo = new() { terrainRectBounds = new(0, 0, Side, Side), terrainGridSize = new(Side) },
            terrainLightmapLoadStrategy = [strategy]
        });
        manager.RegisterPartLightmapUpdated(Hear);
        manager.RegisterFullLightmapUpdated(Hear);
        return manager;

        // Partial and full updates end in the same list, so tests can count reports of either
        // kind.
        void Hear(Texture? light, Texture? shadows, Vector4 at, Vector4 area) => told.Add((light as Texture2D, shadows as Texture2D, at, area));
    }

    [Fact]
    public void The_texture_shows_the_ground_round_the_view() {
        using var manager = Manager(Header("Light.vtlf"), Header("Evening.vtlf"));
        manager.ApplyLightMap(0);
        // Steps along one axis and along both, jumps longer than the 32 pixels of the texture, a
        // corner of the terrain and a point far outside it.
        foreach (var (x, z) in new[] { (20f, 20f), (29, 20), (29, 61), (90, 61), (81, 52), (0, 0), (500, 500), (44, 70) }) {
            place = new(x, 3, z);
            for (int i = 0; i < 3; i++) manager.Update();
            Check(0);
        }
        int before = told.Count;
        // 2 metres are less than the 4 of minUpdateMeter, so nothing new may be reported.
        place.X += 2;
        for (int i = 0; i < 3; i++) manager.Update();
        Assert.Equal(before, told.Count);               // not worth the work
        manager.ApplyLightMap(1);
        for (int i = 0; i < 3; i++) manager.Update();
        Check(2);
        // Two sets are numbered 0 and 1, so 2 is the first that is refused.
        manager.ApplyLightMap(2);
        Assert.Contains("光图集ID 2 不合法, 总光图集数 2", TakeError());
    }

    // Everywhere in the area that is said to be there.
    void Check(byte file) {
        var (light, shadows, at, area) = told[^1];
        // 32 pixels at one to a metre are the 16 metres of renderUsefulMeter to either side.
        Assert.Equal(32, light!.Width);
        // The area runs from (X, Y) to (Z, W) as parts of the terrain. A fifth is about 26 of 128
        // metres; without this a tiny area would pass with hardly a pixel checked.
        Assert.True(area.Z - area.X >= 0.2f && area.W - area.Y >= 0.2f);
        for (int x = (int)(area.X * Side) + 1; x < area.Z * Side - 1; x += 3)
            for (int y = (int)(area.Y * Side) + 1; y < area.W * Side - 1; y += 3) {
                // Finds the pixel as a repeating texture would. With a scale of 4, metre 40 gives
                // 40.5 / 128 * 4 * 32 = 40.5, and the remainder by 32 is pixel 8.
                int i = (int)((x + 0.5f) / Side * at.X * 32) % 32, k = (int)((y + 0.5f) / Side * at.Y * 32) % 32;
                Assert.Equal((x, y, file), (Byte(light, i, k, 0), Byte(light, i, k, 1), (byte)Byte(light, i, k, 2)));
                Assert.Equal(1, Byte(shadows!, i, k, 2));
            }
    }

    static int Byte(Texture2D texture, int x, int y, int channel) => texture.Pixels.Span[(y * texture.Width + x) * 4 + channel];

    [Fact]
    public void A_file_that_is_cut_leaves_the_terrain_in_live_light() {
        // Only 35 whole pages of 256 bytes are left. The view at the corner needs rows further on,
        // such as page 3 * 16 + 3 = 51.
        using (var file = File.OpenWrite(Path.Combine(folder, "light.vtlf"))) file.SetLength(9000);
        using var manager = Manager(Header("Light.vtlf"));
        manager.ApplyLightMap(0);
        for (int i = 0; i < 5; i++) manager.Update();
        Assert.Contains("The stored light of a terrain can't be read: Terrain resource=light.vtlf", TakeError());
        // One report without light and with an empty area, not one for each update.
        Assert.Equal((null, default), (Assert.Single(told).Light, told[0].Area));
    }

    [Theory]
    [InlineData(124, Page, "VT 分辨率宽度不对，124 % 8")]
    [InlineData(Side, 16, "The light \"Made/At/Light.vtlf\" has other pages than \"Made/At/Shadow.vtlf\"")]
    public void Files_that_do_not_fit_are_left_out(int width, int page, string fault) {
        var header = Header("Light.vtlf");
        (header.realResolutionX, header.paddingResolutionX, header.pageBlockCountX) = (100, width, page);
        using var manager = Manager(header);
        Assert.Contains(fault, Errors[0]);
        Assert.EndsWith("VTLoader_0 初始化失败", Errors[1]);
        Errors.Clear();
        manager.ApplyLightMap(0);
        for (int i = 0; i < 3; i++) manager.Update();
        // A set that failed at the start can still be chosen, and then simply reports nothing.
        Assert.Empty(told);
    }

    [Fact]
    public void A_whole_level_is_the_coarsest_when_none_is_small_enough() {
        // No level is as small as 0, so the last one is taken, here the only one, with its full
        // 128 pixels.
        strategy = new() { loadStrategy = ELoadStrategy.FullTexture, fullTextureSize = 0 };
        using (var manager = Manager(Header("Light.vtlf"))) {
            manager.ApplyLightMap(0);
            for (int i = 0; i < 3; i++) manager.Update();
            Assert.Equal((Side, 100, 70), (Assert.Single(told).Light!.Width, Byte(told[0].Light!, 100, 70, 0), Byte(told[0].Light!, 100, 70, 1)));
        }
        var header = Header("Light.vtlf");
        (header.MipMapCount, header.highRTInfo) = (0, new() { size = 7 });
        using var other = Manager(header);              // the rest of the world still comes
        Assert.EndsWith("Invalid RodavadEzov terrain level: Made/At/Light.vtlf", Errors[0]);
        Errors.Clear();
    }

    [Fact]
    public void What_takes_long_to_read_is_told_when_all_of_it_is_there() {
        side = 256;
        strategy = new() { loadStrategy = ELoadStrategy.FullTexture, fullTextureSize = side };
        foreach (var (name, number) in new[] { ("light.vtlf", 0), ("shadow.vtlf", 1), ("evening.vtlf", 2) }) Write(name, (byte)number);
        using var manager = Manager(Header("Light.vtlf"), Header("Evening.vtlf"));
        // The set and the number its file carries; going back to set 0 shows that a set can be
        // loaded again.
        foreach (var (set, file) in new[] { (0, 0), (1, 2), (0, 0) }) {
            manager.ApplyLightMap(set);
            int before = told.Count, updates = 0;
            Waiting.Until(() => told.Count > before, () => { manager.Update(); updates++; });
            // One report for each choice, and only after several updates, so no half-filled
            // texture is handed out.
            Assert.True(told.Count == before + 1 && updates > 2);
            var (light, shadows) = (told[^1].Light!, told[^1].Shadows!);
            // Starts at 5 because side - i would lie outside the texture at 0. The points run from
            // (5, 251) to (255, 1), across many pages.
            for (int i = 5; i < side; i += 50) {
                Assert.Equal((i, side - i, file), (Byte(light, i, side - i, 0), Byte(light, i, side - i, 1), Byte(light, i, side - i, 2)));
                Assert.Equal(1, Byte(shadows, i, side - i, 2));
            }
        }
        // Exact frames: other light comes after the same number of updates each time, however fast the files are.
        App.RunFrames(1);
        var took = new List<int>();
        foreach (int set in (ReadOnlySpan<int>)[1, 0, 1, 0]) {
            manager.ApplyLightMap(set);
            int before = told.Count, updates = 0;
            // The limit keeps a load that never ends from hanging the test; it would give 100,
            // which the range below refuses.
            for (; told.Count == before && updates < 100; updates++) {
                // Slows the updates for one set only, so that the files get more time there. The
                // counts must be equal all the same.
                if (set == 0) Thread.Sleep(1);
                manager.Update();
            }
            took.Add(updates);
        }
        Assert.Equal(took[0], Assert.Single(took.Distinct()));
        Assert.InRange(took[0], 10, 99);
        App.RunUntil(static () => true);
        manager.ApplyLightMap(1);
        for (int i = 0; i < 2; i++) manager.Update();   // it ends while a worker reads
    }

    [Fact]
    public void A_missing_file_is_told_and_nobody_waits() {
        using var manager = Manager(Header("Gone.vtlf"));
        manager.ApplyLightMap(0);
        // The error is there before the first update, since the handle comes back already failed.
        Assert.Contains("Failed to get MMapPtr for path: gone.vtlf", TakeError());
        for (int i = 0; i < 3; i++) manager.Update();
        Assert.Empty(told);
    }

    // ---- the files ----

    public IVexaResHandle CreateAssetAsync(string path, Action<IVexaResHandle>? callback, EVexaResType type) {
        string file = Path.Combine(folder, path);
        var handle = new Handle(File.Exists(file) ? new(FileStreamNI.OpenFile(file, 0), 0, (int)new FileInfo(file).Length) : default);
        // Handles don't close their files, so these are kept for Dispose; a file that was not
        // opened has nothing to close.
        if (handle.File.fileHandlePtr != 0) open.Add(handle.File.fileHandlePtr);
        callback?.Invoke(handle);
        return handle;
    }

    public IVexaResHandle CreateUnmanagedDataViewAsync(string name, Action<UnmanagedDataView>? callback) => throw new NotSupportedException();
    public UnmanagedDataView CreateUnmanagedDataView(string name) => throw new NotSupportedException();
    public void DestroyUnmanagedDataView(ref UnmanagedDataView dataView) { }
    public IVexaResLoader CreateLoader(string name) => throw new NotSupportedException();

    /// <summary>
    /// Offers the raw bytes only through GetMMapPtr and is complete from the start. Its cancel
    /// event drops its listeners, as it is never raised.
    /// </summary>
    sealed record Handle(MMapPtr File) : IVexaResHandle {
        public event Action<IVexaResHandle>? OnCancel { add { } remove { } }
        public bool IsFailed => File.IsInvalid;
        public bool IsComplete => true;
        public long GetHandleID() => 1;
        public object? GetObject() => null;
        public T? GetObject<T>() where T : class => null;
        public MMapPtr GetMMapPtr() => File;
        public void Dispose() { }
    }
}
