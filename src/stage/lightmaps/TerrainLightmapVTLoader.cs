/*
 * Fills two textures, light and shadow mask, with pages from files, driven by a small state
 * machine. Init checks the headers and fixes the sizes; ApplyLightmapInfo opens the files and sets
 * the state to Null. Update then decides which pages are needed, goes to Loading, and in later
 * calls reads and sends them until the state is Loaded. The owner passes the textures on and calls
 * ClearDirtyState, for which Update waits after a finished read. A worker may do the reading, and
 * until it ends the jobs, files and pixels belong to it.
 */
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Stage;

/// <summary>
/// Keeps the pages round the view, or a whole level, in two textures of one size. What is needed is decided in one frame and read from the next
/// one on; then others are told. Much is read beside the frames, and sent to the GPU in pieces as long as nobody sees it.
/// </summary>
public sealed class TerrainLightmapVTLoader(TerrainLightmapLoadStrategyInfo loadStrategyInfo) : ITerrainLightmapVTLoader, IDisposable {
    enum ELoaderState { Null, Loading, Loaded }

    const int MostPixels = 2048, AtOnce = 128 << 10, Piece = 128 << 10;           // bytes that are read within a frame, and sent
    const int Patience = 30;                            // exact frames, which follow each other fast, until one waits for the files

    readonly TerrainLightmapScroller m_TerrainLightmapScroller = new();
    ELoaderState m_LoaderState;
    int m_RenderTextureWidth, m_RenderTextureHeight;
    Vector4 m_lmst;
    TerrainLoadedUVUpdater? m_loadedUVUpdater;
    TerrainLoadedPageUpdater? m_loadedPageUpdater;
    UVRectInfoSpliter? m_uvRectInfoSpliter;
    TerrainRenderTextureUpdater? m_lightmapTextureUpdater, m_shadowmaskTextureUpdater;
    /// <summary>
    /// The parts that the last ReadPages filled, which SendPages uploads once the textures are
    /// shown.
    /// </summary>
    readonly List<(Texture2D Texture, RectInt Part)> read = [];
    Task? reading;
    int sentLight, sentShadows, framesLeft;             // rows; and exact frames until the files are waited for
    /// <summary>
    /// isBroken: reading failed, and the getters give nothing. isFilled: the pixels were wiped
    /// once. isShown: others use the textures, so changes must go up whole. isUntold: a read is
    /// over that nobody has been told of.
    /// </summary>
    bool m_islocalDirty, m_isGlobalDirty, isBroken, isFilled, isShown, isUntold;

    /// <summary>Other light is seen meanwhile.</summary>
    public bool HasTime { get; set; }

    /// <summary>None until the first set is chosen.</summary>
    public Texture2D? LightmapTexture { get; private set; }
    public Texture2D? ShadowmaskTexture { get; private set; }
    public TerrainLightmapResolutionInfo? ResolutionInfo { get; private set; }

    public TerrainLightmapLoadStrategyInfo GetLoadStrategyInfo() => loadStrategyInfo;
    public Texture2D? GetLightmapTexture() => isBroken ? null : LightmapTexture;
    public Texture2D? GetShadowmaskTexture() => isBroken ? null : ShadowmaskTexture;
    public Vector4 GetLightmapScaleOffset() => m_lmst;

    /// <summary>A pixel within its border, so that nothing is read from the other end of the texture.</summary>
    public Vector4 GetTerrainLoadedUV() {
        // The empty area goes with the null textures of a broken loader.
        if (isBroken) return default;
        var (area, x, y) = (m_loadedPageUpdater!.loadUVRectInTerrainLightmap, ResolutionInfo!.rawWidth.inverse, ResolutionInfo.rawHeight.inverse);
        return new(area.X + x, area.Y + y, area.X + area.Width - x, area.Y + area.Height - y);
    }

    public bool IsInited =>
        !isBroken && LightmapTexture != null && m_lightmapTextureUpdater is { IsReady: true } && m_shadowmaskTextureUpdater is { IsReady: true };
    /// <summary>
    /// A broken loader is not inited but still counts as dirty, so that listeners are told once
    /// that there are no textures.
    /// </summary>
    public bool IsDirty => (isBroken || IsInited && m_LoaderState == ELoaderState.Loaded) && (m_islocalDirty || m_isGlobalDirty);
    public bool IsLoading => IsInited && m_LoaderState == ELoaderState.Loading;
    public void ClearDirtyState() => (m_islocalDirty, m_isGlobalDirty, isUntold, isShown) = (false, false, false, true);
    public void MarkFullTextureDirty() => m_isGlobalDirty = true;
    public void MarkLocalTextureDirty() => m_islocalDirty = true;

    // ---- the start ----

    /// <summary>False when the files can't serve; why is in the log.</summary>
    public bool Init(TerrainLightmapInfo lightmapInfo, StreamTerrainGridInfo terrainGridInfo) {
        if (lightmapInfo is not { LightmapDataHeader: { } header, ShadowmaskDataHeader: { } shadows })
            return Fail("A terrain has no stored light for this device");
        // Both headers are checked against each other because one list of page jobs, made with the
        // light's header, is read from both files.
        if (header.FaultBeside(shadows) is { } fault) return Fail($"The light \"{header.blockBytesPath}\" {fault}");
        if (shadows.FaultBeside(header) is { } other) return Fail($"The shadows \"{shadows.blockBytesPath}\" {other}");
        if (!SizeTexture(header, terrainGridInfo)) return false;
        if (Math.Max(m_RenderTextureWidth, m_RenderTextureHeight) > Gpu.Limit(GpuLimit.TextureSize))
            return Fail(
                $"The light \"{header.blockBytesPath}\" needs {m_RenderTextureWidth}x{m_RenderTextureHeight} pixels, more than the graphics card takes");
        foreach (var file in (ReadOnlySpan<TerrainLightmapDataHeader>)[header, shadows])
            if (!Enum.IsDefined((TextureFormat)file.textureFormat))
                return Fail($"\"{file.blockBytesPath}\" has no known format of pixels: {file.textureFormat}");
        // SizeTexture has to come first: for a whole level it replaces useMipmapLevel, which is
        // used here and for the pages.
        ResolutionInfo = new(m_RenderTextureWidth, m_RenderTextureHeight, header, loadStrategyInfo.useMipmapLevel);
        InitInterfaces(header, header.GetPageInfo(loadStrategyInfo.useMipmapLevel), terrainGridInfo);
        return true;
    }

    static bool Fail(string what) {
        StreamingLog.Log(what, LogLevel.Error);
        return false;
    }

    bool SizeTexture(TerrainLightmapDataHeader header, StreamTerrainGridInfo terrain) {
        int width = header.paddingResolutionX, height = header.paddingResolutionY;
        int pageWidth = header.pageBlockCountX * header.blockWidth, pageHeight = header.pageBlockCountY * header.blockHeight;
        // Pages must fill the picture without a rest. With 32 blocks of 4 pixels a page is 128
        // wide: 8192 passes, 8200 leaves 8 and fails.
        if (width % pageWidth != 0) return Fail($"VT 分辨率宽度不对，{width} % {pageWidth}");
        if (height % pageHeight != 0) return Fail($"VT 分辨率高度不对，{height} % {pageHeight}");
        if (loadStrategyInfo.loadStrategy == ELoadStrategy.FullTexture) {
            // A negative size would keep the loop below going for ever, as the shifted sides stop
            // at 0.
            if (loadStrategyInfo.fullTextureSize < 0) return Fail($"A terrain's light can't have {loadStrategyInfo.fullTextureSize} pixels a side");
            // A picture of 4096x2048 with fullTextureSize 1024 gives level 2, so 1024x512. If
            // there are just two levels, it becomes level 1 and the texture is 2048x1024, larger
            // than was asked for.
            int level = 0;
            while (Math.Max(width >> level, height >> level) > loadStrategyInfo.fullTextureSize) level++;
            // A header that finds no level makes Init fail with a log entry, instead of throwing
            // through the constructor of the manager.
            try {
                level = header.HasRodavadEzovLevels ? header.SelectRodavadEzovLevel(level) : Math.Min(level, header.MipMapCount - 1);
            } catch (InvalidOperationException e) {
                return Fail(e.Message);
            }
            loadStrategyInfo.useMipmapLevel = level;
            loadStrategyInfo.minUpdateMeter = 0;
            m_RenderTextureWidth = width >> level;
            m_RenderTextureHeight = height >> level;
            return true;
        }
        if (!header.HasRodavadEzovLevels && (uint)loadStrategyInfo.useMipmapLevel >= (uint)header.MipMapCount)
            return Fail($"The light \"{header.blockBytesPath}\" has no level {loadStrategyInfo.useMipmapLevel}");
        // The window is square and takes the larger need of both axes. A reach of 200 metres is
        // 400 across; on a terrain 2000 metres wide with 8192 pixels that is 1638.4, rounded up to
        // 1639 and then to 2048. MostPixels is itself a power of two, so rounding can't pass it.
        float across = 2f * loadStrategyInfo.renderUsefulMeter;
        float most = MathF.Max(
            MathF.Ceiling(across / terrain.terrainRectBounds.Width * width),
            MathF.Ceiling(across / terrain.terrainRectBounds.Height * height));
        // Put as a negation so that NaN fails too, as from a reach of 0 on a terrain of width 0.
        if (!(most >= 1)) return Fail("A window of a terrain's light has no size");
        m_RenderTextureWidth = m_RenderTextureHeight = (int)BitOperations.RoundUpToPowerOf2((uint)Math.Min(most, MostPixels));
        return true;
    }

    void InitInterfaces(TerrainLightmapDataHeader header, TerrainPageInfo pages, StreamTerrainGridInfo terrain) {
        var info = ResolutionInfo!;
        m_loadedUVUpdater = new(terrain, info);
        // The page updater takes one threshold for both axes, so minUpdateMeter is scaled by the
        // smaller of the two factors.
        float acrossPart = info.realWidthToRawWidthRatio.inverse / terrain.terrainGridSize.X;
        float upPart = info.realHeightToRawHeightRatio.inverse / terrain.terrainGridSize.Y;
        m_loadedPageUpdater = new(info, pages, MathF.Min(acrossPart, upPart) * loadStrategyInfo.minUpdateMeter);
        // The size of the texture in pages: 2048 pixels, blocks of 4 and pages of 32 blocks give
        // 2048 / 4 / 32 = 16.
        m_uvRectInfoSpliter = new(
            m_RenderTextureWidth / header.blockWidth / pages.pageBlockCountX,
            m_RenderTextureHeight / header.blockHeight / pages.pageBlockCountY);
        (m_lightmapTextureUpdater, m_shadowmaskTextureUpdater) = (new(pages), new(pages));
        // A window gets a scale without an offset, and this stays the same while it moves;
        // GetTerrainLoadedUV tells which part is there.
        m_lmst = loadStrategyInfo.loadStrategy == ELoadStrategy.FullTexture
            ? header.rawLMST
            : new(info.renderWidthToRawWidthRatio.inverse, info.renderHeightToRawHeightRatio.inverse, 0, 0);
    }

    /// <summary>Opens the files of a set; its light comes in the next frames.</summary>
    public void ApplyLightmapInfo(TerrainLightmapInfo lightmapInfo) {
        if (lightmapInfo is not { LightmapDataHeader: { } light, ShadowmaskDataHeader: { } shadows }) return;
        // A worker may still be using the files and textures, so it has to end before the headers
        // change.
        EndReading();
        LightmapTexture ??= AllocateNewTexture(light);
        ShadowmaskTexture ??= AllocateNewTexture(shadows);
        m_lightmapTextureUpdater!.ApplyHeader(light);
        m_shadowmaskTextureUpdater!.ApplyHeader(shadows);
        (m_LoaderState, m_isGlobalDirty, isBroken, isUntold, isShown) = (ELoaderState.Null, true, false, false, false);
    }

    Texture2D AllocateNewTexture(TerrainLightmapDataHeader header) =>
        new(m_RenderTextureWidth, m_RenderTextureHeight, (TextureFormat)header.textureFormat, linear: true, clear: false) {
            Wrap = loadStrategyInfo.textureWrapMode,
            Name = $"{header.blockBytesPath}_{loadStrategyInfo.strategyIndex}_{header.platform}",
        };

    // ---- every frame ----

    public void Update(Vector3 position) {
        // The dirty flags stay set until ClearDirtyState. Without isUntold, the same pages would
        // be read again while the owner waits for another loader.
        if (!IsInited || isUntold) return;
        // No new pages are chosen during a read, however far the view moves; the next choice
        // starts from the place it has then.
        if (m_LoaderState == ELoaderState.Loading) {
            TextureUpdateInternal();
            return;
        }
        if (m_LoaderState == ELoaderState.Null) m_isGlobalDirty = true;
        m_loadedUVUpdater!.Update(position);
        m_loadedPageUpdater!.Update(m_loadedUVUpdater.TerrainRectUV);
        // The order counts: a first or marked load takes all pages; a whole level is then done; a
        // window is read afresh if the page updater asks for it, else moved. The |= keeps a mark
        // from MarkLocalTextureDirty even when the view has hardly moved.
        if (m_isGlobalDirty) GlobalTextureUpdate();
        else if (loadStrategyInfo.loadStrategy == ELoadStrategy.FullTexture) return;
        else if (m_loadedPageUpdater.IsNeedFullUpdate()) {
            m_isGlobalDirty = true;
            GlobalTextureUpdate();
        } else if (m_islocalDirty |= m_loadedPageUpdater.IsNeedLocalUpdate()) LocalTextureUpdate();
    }

    void GlobalTextureUpdate() {
        m_uvRectInfoSpliter!.Clear();
        // Target and sample are the same here: all needed pages are read, whatever is already
        // loaded.
        m_uvRectInfoSpliter.AddSplitUVRectInfo(m_loadedPageUpdater!.NeedLoadPageRectInfo, m_loadedPageUpdater.NeedLoadPageRectInfo);
        m_LoaderState = IsNeedTextureUpdate ? ELoaderState.Loading : ELoaderState.Loaded;
    }

    void LocalTextureUpdate() {
        m_uvRectInfoSpliter!.Clear();
        // The scroller gets the loaded and the needed rectangle, so SyncLoadState must follow a
        // finished read before the next move.
        var jobs = m_TerrainLightmapScroller.Process(m_loadedPageUpdater!.HasLoadedPageRectInfo, m_loadedPageUpdater.NeedLoadPageRectInfo);
        foreach (var job in jobs) m_uvRectInfoSpliter.AddSplitUVRectInfo(job.targetRectInfo, job.sampleRectInfo);
        m_LoaderState = IsNeedTextureUpdate ? ELoaderState.Loading : ELoaderState.Loaded;
    }

    public bool IsNeedTextureUpdate => m_uvRectInfoSpliter!.GetMergedJobInfos().Count > 0;

    void TextureUpdateInternal() {
        if (reading == null) {
            (sentLight, sentShadows, framesLeft) = (0, 0, 0);
            reading = new(ReadPages);
            // A small read ends within this call and goes straight on to sending; a larger one is
            // looked at from the next call on.
            if (BytesToRead <= AtOnce) reading.RunSynchronously();
            else {
                reading.Start(TaskScheduler.Default);
                // Otherwise the count stays 0, as nothing else is seen while this light is
                // missing.
                if (HasTime) framesLeft = Patience;
                return;
            }
        }
        if (!FileWork.IsOver(reading, ref framesLeft)) return;
        // A file that is cut or of another making leaves the terrain in live light, until its set is chosen again.
        if (HasFailed(reading)) (isBroken, m_isGlobalDirty) = (true, true);
        else if (!SendPages()) return;
        // Kept until the last piece is sent: as long as SendPages returns false, the next call
        // finds the finished task and goes on sending.
        reading = null;
        m_loadedPageUpdater!.SyncLoadState();
        (m_LoaderState, isUntold) = (ELoaderState.Loaded, true);
    }

    /// <summary>
    /// Counted twice, for light and shadows. 16 pages of 256 blocks with 16 bytes are 2 * 16 * 256
    /// * 16 = 131072, just AtOnce, and are read within the frame; 17 pages go to a worker.
    /// </summary>
    long BytesToRead {
        get {
            var header = ResolutionInfo!.header;
            long pages = 0;
            foreach (var job in m_uvRectInfoSpliter!.GetMergedJobInfos()) pages += (long)job.targetRectInfo.pageRect.Width * job.targetRectInfo.pageRect.Height;
            return 2 * pages * header.GetPageInfo(ResolutionInfo.mipmapLevel).pageBlockCount * header.blockSizeBytes;
        }
    }

    // Maybe on a worker: until it is done nobody else touches the jobs, the files and the pixels.
    void ReadPages() {
        read.Clear();
        // The textures are made uncleared. Wiping them here, before the first pages, lets a worker
        // bear the cost of a large one.
        if (!isFilled) {
            LightmapTexture!.Pixels.Span.Clear();
            ShadowmaskTexture!.Pixels.Span.Clear();
            isFilled = true;
        }
        foreach (var job in m_uvRectInfoSpliter!.GetMergedJobInfos()) {
            read.Add((LightmapTexture!, m_lightmapTextureUpdater!.BuildByteCopyInfos(LightmapTexture!, job.targetRectInfo, job.sampleRectInfo)));
            read.Add((ShadowmaskTexture!, m_shadowmaskTextureUpdater!.BuildByteCopyInfos(ShadowmaskTexture!, job.targetRectInfo, job.sampleRectInfo)));
        }
    }

    // What is seen changes within one frame, together with the area that is told of.
    bool SendPages() {
        // The single & lets both textures send a piece in each call; with && the shadows would
        // wait until the light is through.
        if (!isShown) return LightmapTexture!.Upload(ref sentLight, Piece) & ShadowmaskTexture!.Upload(ref sentShadows, Piece);
        foreach (var (texture, part) in read) texture.Upload(part);
        return true;
    }

    // It is over in a moment.
    void EndReading() {
        if (reading == null) return;
        // WaitAny returns when the task ends without throwing its fault, as Wait would; HasFailed
        // then logs it.
        Task.WaitAny(reading);
        HasFailed(reading);
        reading = null;
    }

    static bool HasFailed(Task reading) {
        if (reading.Exception?.InnerException is not { } fault) return false;
        StreamingLog.Log($"The stored light of a terrain can't be read: {fault.Message}", LogLevel.Error);
        return true;
    }

    public void Dispose() {
        // The worker writes to the textures and reads the files, so it must be over before they
        // go.
        EndReading();
        if (LightmapTexture.Alive()) LightmapTexture.Destroy();
        if (ShadowmaskTexture.Alive()) ShadowmaskTexture.Destroy();
        (LightmapTexture, ShadowmaskTexture) = (null, null);
        m_lightmapTextureUpdater?.Dispose();
        m_shadowmaskTextureUpdater?.Dispose();
        m_uvRectInfoSpliter?.Clear();
    }
}
