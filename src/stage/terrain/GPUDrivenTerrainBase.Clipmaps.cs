/*
 * Bakes the blended ground layers into textures from which the terrain is drawn. Each frame
 * RuntimeBake picks a centre and either leaves the work to BakeWhole or keeps up to four levels
 * round that centre. Regions that scroll into a level are split into patches, queued in
 * waitingPatches and baked a few at a time; Shown then limits each level to what is done.
 * HorizonBake adds one texture of the whole terrain. Queue entries hold indexes into clipmapVTs,
 * so DisposeClipmapVTs empties both together.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Vexmoor.GPUDrivenTerrain;

// Blended ground is baked round a place, into levels that show twice as much each time.
public partial class GPUDrivenTerrainBase {
    /// <summary>
    /// The level limit sizes clipmapNames, LTRBs and the counts in BakePatches. RecreateClipmapVTs
    /// clamps ClipmapLevelCount to it, which keeps a level's index inside all three.
    /// </summary>
    const int _CLIPMAP_MAX_LEVEL_COUNT = 4, _MAX_HORIZON_BAKE_TEXTURE_SIZE = 4096, MostSavedSide = 2048;
    const float MetresAhead = 2.6f;                     // of the camera is the middle of what is baked whole

    /// <summary>One baked level, as it was drawn or packed.</summary>
    protected internal readonly record struct ClipmapVT(int level, ScrollingManager RVTScrollingManager, RenderTexture? RVT, Texture2D? AstcRVT);

    static readonly ValueName[] clipmapNames = [.. Enumerable.Range(0, _CLIPMAP_MAX_LEVEL_COUNT).Select(static i => (ValueName)("_ClipmapVTs" + i))];
    static readonly ValueName
        patchScale = "patchScale", patchScaleOffset = "patchScaleOffset", clipmapID = "_ClipmapID",
        splatLodName = "_SplatLod", splatSize = "_SplatSize", terrainDataSize = "_TerrainDataSize",
        downView = "_DownViewMatrix", downProjection = "_DownProjectionMatrix",
        horizonTex = "_HorizonTex", tilingOffset = "_tilingOffset", steps = "_BakeSteps";

    /// <summary>
    /// refreshBakeOnce asks for one full bake; the next RuntimeBake that has a material acts on it
    /// and clears it.
    /// </summary>
    protected internal bool enableHorizonViewRVT, enableSRGB, enableASTC, enableAccurateLod, refreshBakeOnce, horizonBake = true;
    protected internal readonly List<ClipmapVT> clipmapVTs = [];
    // Of the levels: new ground is baked a few patches a frame, and blended as it is seen until then.
    readonly Queue<(int Index, int X, int Y)> waitingPatches = [];
    protected internal int ClipmapLevelCount = _CLIPMAP_MAX_LEVEL_COUNT, ClipmapPatchCount = 4, ClipmapBasePatchSize = 24;
    protected internal int ClipmapBaseRVTPixelsPerMeter = 16, horizonRTPixelsPerMeter = 1;
    protected internal readonly Vector4[] LTRBs = new Vector4[_CLIPMAP_MAX_LEVEL_COUNT];        // left, top, right, bottom of what each level shows
    protected internal readonly float[] splatLod = new float[16];
    protected internal Vector3 centerPosition;
    protected internal TextureFormat RTFormat;
    protected internal Texture? horizonBakeTexture;
    /// <summary>
    /// RecreateClipmapVTs makes it only where the block size is supported, and HorizonBake takes
    /// its presence as the sign to pack.
    /// </summary>
    GPUTextureCompressor? ASTC_encoder;                 // there while baked ground is packed
    int astcBlockSize = 6;
    int side;                                           // texels of each level
    WholeBake? wholeBake;                               // there while it takes the place of the levels

    public int PixelsPerMeter { get => ClipmapBaseRVTPixelsPerMeter; set => ClipmapBaseRVTPixelsPerMeter = value; }

    /// <summary>How baked ground is packed where that is wanted: in blocks of 4, 5 or, with whatever else is given, 6 texels a side.</summary>
    public TextureFormat AstcFormat {
        get => GPUTextureCompressor.FormatOf(astcBlockSize);
        set {
            int size = value == TextureFormat.Astc4x4 ? 4 : value == TextureFormat.Astc5x5 ? 5 : 6;
            if (size == astcBlockSize) return;
            astcBlockSize = size;
            DisposeClipmapVTs();                        // the next bake makes them anew
        }
    }

    /// <summary>Each frame: begins to choose nodes, and bakes of the ground that has come near.</summary>
    public void RuntimeBake(RenderView view) {
        ScheduleBuildLODJob(view);
        if (!terrainMaterial.Alive()) return;
        var centre = CenterPositionDel != null ? CenterPositionDel.Ask(centerPosition) : Ahead(view.Camera);
        // Ahead yields infinity or NaN when the camera looks level; then the last good centre
        // stays.
        if (float.IsFinite(centre.X) && float.IsFinite(centre.Z)) centerPosition = centre;
        using var commands = CommandList.Take("Terrain bake");
        if (BakeWhole(view, commands)) return;
        RecreateClipmapVTs();
        for (int i = 0; i < clipmapVTs.Count; i++) {
            var scrolling = clipmapVTs[i].RVTScrollingManager;
            scrolling.flushPatches |= refreshBakeOnce;
            if (refreshBakeOnce) (scrolling.lastPatchX, scrolling.lastPos) = (-65535, new(float.NegativeInfinity));
            if (scrolling.GetRegions(centerPosition) is { } regions)
                foreach (var region in regions) AddPatches(i, region, scrolling.patchSize);
        }
        BakePatches(commands);
        // Comes after the bake, because Shown looks at which patches still wait.
        for (int i = 0; i < clipmapVTs.Count; i++) LTRBs[i] = Shown(i, clipmapVTs[i].RVTScrollingManager, LTRBs[i]);
        refreshBakeOnce = false;
        terrainMaterial.SetVectors(ShaderConstants.ClipmapLTRBs, LTRBs);
        HorizonBake(commands);
        commands.Run();
    }

    bool BakeWhole(RenderView view, CommandList commands) {
        bool isWhole = EnableWholeBake.Ask(false) && renderParams != null;
        // On a change of mode, what the other mode made is thrown away first; DisposeClipmapVTs
        // drops the levels as well as an old whole bake.
        if (isWhole != (wholeBake != null)) {
            DisposeClipmapVTs();
            wholeBake = isWhole ? new(terrainMaterial!, terrainAsset.terrainSize) : null;
        }
        if (wholeBake == null) return false;
        if (refreshBakeOnce) wholeBake.Refresh();
        refreshBakeOnce = false;
        // What is near the camera is seen largest. A little ahead of it, so that little is new when it turns round the player.
        var (eye, land) = (view.Camera.Transform.Position, renderParams!.localToWorldTransform.C3);
        var ahead = new Vector2(centerPosition.X - eye.X, centerPosition.Z - eye.Z);
        // The step ahead is at most 2.6 metres: a centre 10 metres away is scaled by 0.26, one 1
        // metre away is used as it is. The 0.1 prevents a division by zero when the centre is
        // straight below the eye. Taking off the land's position makes the place relative to the
        // terrain.
        wholeBake.Follow(new Vector2(eye.X - land.X, eye.Z - land.Z) + ahead * Math.Min(1, MetresAhead / Math.Max(ahead.Length(), 0.1f)));
        while (wholeBake.Next() is var (corner, width, shown)) {
            commands.SetTarget(wholeBake.Picture);
            // shown holds left, bottom, right and top, while Orthographic takes left, right,
            // bottom and top, so the middle two change places.
            SetBake(new(width, width, corner.X, corner.Y), default, -1, Matrix4.Orthographic(shown.X, shown.Z, shown.Y, shown.W, 0.1f, 100));
            commands.Draw(bakeMesh!, Matrix4.Identity, terrainMaterial!, 0, bakeIndex, bakeMPB);
        }
        // The caller returns straight after this and doesn't reach its own Run.
        commands.Run();
        return true;
    }

    void AddPatches(int index, in ScrollingManager.WorldRegionToUVRegion region, int size) {
        // Turns a region in metres into patch numbers: from -48 to 0 with patches of 24 gives -2
        // and -1. Regions have to begin on a patch border, since the division rounds toward zero
        // and would take -30 to -1.
        for (int z = (int)region.LT_World.Z; z < region.RB_World.Z; z += size)
            for (int x = (int)region.LT_World.X; x < region.RB_World.X; x += size) waitingPatches.Enqueue((index, x / size, z / size));
    }

    void BakePatches(CommandList commands) {
        Span<int> baked = stackalloc int[_CLIPMAP_MAX_LEVEL_COUNT];
        // Goes once round the queue as it was at the start, so patches put back aren't met again
        // this frame. With a limit of 2, three patches of level 0 and one of level 1 leave just
        // the third of level 0 waiting. A limit of 0, or debugBake, bakes all. Patches that
        // BakePatch drops don't count against the limit.
        for (int left = waitingPatches.Count; left > 0; left--) {
            var patch = waitingPatches.Dequeue();
            var scrolling = clipmapVTs[patch.Index].RVTScrollingManager;
            int most = scrolling.debugBake ? 0 : scrolling.patchLimit;
            if (most != 0 && baked[patch.Index] >= most) waitingPatches.Enqueue(patch);         // its turn comes
            else if (BakePatch(commands, patch)) baked[patch.Index]++;
        }
    }

    // False when it has left the window meanwhile.
    bool BakePatch(CommandList commands, (int, int, int) patch) {
        var (index, x, y) = patch;
        var (level, scrolling, drawn, packed) = clipmapVTs[index];
        // The window runs from half the patches before the last centre to half after it, the end
        // left out: with 4 patches and lastPatchX at 10, patches 8 to 11 are in. One that has
        // scrolled out is dropped, since its place in the texture now belongs to other ground.
        int half = scrolling.patchCount / 2;
        if (x < scrolling.lastPatchX - half || x >= scrolling.lastPatchX + half) return false;
        if (y < scrolling.lastPatchY - half || y >= scrolling.lastPatchY + half) return false;
        var region = new ScrollingManager.IndexRegion(x, y, x + 1, y + 1).ConvertToWorldRegionToUVRegion(scrolling.patchSize, scrolling.patchCount);
        // A level has either a packed or a drawn texture, never both.
        if (packed != null) RuntimeBake(commands, packed, region, scrolling.patchSize, level);
        else RuntimeBake(commands, drawn!, region, scrolling.patchSize, level);
        return true;
    }

    bool IsWaiting(int index) {
        foreach (var patch in waitingPatches) if (patch.Index == index) return true;
        return false;
    }

    // Where the camera looks at the ground; nowhere when it looks level or up.
    Vector3 Ahead(Camera camera) {
        Vector3 from = camera.Transform.Position, forward = Vector3.Transform(Vector3.UnitZ, camera.Transform.Rotation);
        // Follows the view ray to terrainPlaneY: from 10 metres above it, with forward.Y at -0.5,
        // the factor is 20. A level view divides by 0, and RuntimeBake ignores the result.
        return from + forward * ((terrainPlaneY - from.Y) / forward.Y);
    }

    // Half the window without the last two texels; what still waits to be baked was not shown before either.
    Vector4 Shown(int index, ScrollingManager scrolling, Vector4 before) {
        int size = scrolling.patchSize;
        // The patch border nearest to the centre: with patches of 24, 30 goes to 24 and 40 to 48.
        // lastPos is flat, so its Y is the world's z.
        float x = MathF.Floor(scrolling.lastPos.X / size + 0.5f) * size, z = MathF.Floor(scrolling.lastPos.Y / size + 0.5f) * size;
        // 4 patches of 24 metres over 1536 texels give 48 less 0.125, which is two texels of
        // 0.0625 metres.
        float half = ClipmapPatchCount * (1 - 4f / side) * size * 0.5f;
        var window = new Vector4(x - half, z - half, x + half, z + half);
        if (!scrolling.IsWaiting && !IsWaiting(index)) return window;
        // Only the overlap with what was shown before. After DisposeClipmapVTs that is all zeros,
        // so a window of (-48, -48, 48, 48) shrinks to nothing until no patch of this level waits.
        return new(Vector2.Max(new(window.X, window.Y), new(before.X, before.Y)), Math.Min(window.Z, before.Z), Math.Min(window.W, before.W));
    }

    /// <summary>Makes the levels anew when the settings ask for others.</summary>
    public void RecreateClipmapVTs() {
        // Not part of the comparison below: Bake sees a change at once, FitLayers only when the
        // levels are next made.
        enableAccurateLod = EnableAccurateLod.Ask(enableAccurateLod);
        var wanted = (
            Density: ClipmapBasePixelsPerMeter.Ask(ClipmapBaseRVTPixelsPerMeter),
            Size: ClipmapPatchSize.Ask(ClipmapBasePatchSize),
            Count: ClipmapScrollingPatchCount.Ask(ClipmapPatchCount),
            Srgb: EnableSRGB.Ask(enableSRGB),
            Astc: EnableASTC.Ask(enableASTC),
            Horizon: EnableHorizonViewRVT.Ask(enableHorizonViewRVT));
        // Has to be compared before the fields take their new values, which begins on the next
        // line.
        bool changed = wanted != (ClipmapBaseRVTPixelsPerMeter, ClipmapBasePatchSize, ClipmapPatchCount, enableSRGB, enableASTC, enableHorizonViewRVT);
        enableHorizonViewRVT = horizonBake = wanted.Horizon;
        ClipmapLevelCount = !wanted.Horizon ? 1 : Math.Clamp(ClipmapMaxLevel.Ask(ClipmapLevelCount), 1, _CLIPMAP_MAX_LEVEL_COUNT);
        if (clipmapVTs.Count == ClipmapLevelCount && !changed && !EnableDebugBake.Ask(false)) return;

        DisposeClipmapVTs();
        (ClipmapBaseRVTPixelsPerMeter, ClipmapBasePatchSize, ClipmapPatchCount, enableSRGB, enableASTC, _) = wanted;
        terrainMaterial!.SetKeyword("_SIMPLE_RVT", ClipmapLevelCount == 1 && !horizonBake);
        terrainMaterial.SetKeyword("CLIPMAP_AS_MIPMAP", wanted.Horizon);
        RTFormat = RVTTextureFormat.Ask(TextureFormat.Rgb565);
        if (enableSRGB || !Gpu.Supports(RTFormat, asTarget: true)) RTFormat = TextureFormat.Rgba8;
        int most = Gpu.SaveWork ? MostSavedSide : (int)Gpu.Limit(GpuLimit.TextureSize);
        // With the values set above, 4 * 24 * 16 = 1536 texels for 96 metres. Each further level
        // has as many texels for twice the ground, so half as many a metre.
        side = Math.Min(ClipmapPatchCount * ClipmapBasePatchSize * ClipmapBaseRVTPixelsPerMeter, most);
        if (enableASTC && GPUTextureCompressor.Supports(astcBlockSize)) {
            (ASTC_encoder ??= new()).Init(astcBlockSize);
            RTFormat = TextureFormat.Rgba8;
            int whole = astcBlockSize * ClipmapPatchCount;              // each patch begins with a block
            // Rounded down to whole blocks in each patch, but never to 0: blocks of 5 and 4
            // patches make 20, and 1536 becomes 76 * 20 = 1520.
            side = Math.Max(side / whole, 1) * whole;
        }
        for (int i = 0; i < ClipmapLevelCount; i++) {
            // A base of 24 gives patches of 24, 48, 96 and 192 metres. The texture is new and
            // empty, so the flush asks for all its ground.
            var scrolling = new ScrollingManager { patchSize = ClipmapBasePatchSize << i, patchCount = ClipmapPatchCount, flushPatches = true };
            if (EnableDebugBake.Ask(false)) (scrolling.debugBake, scrolling.distanceThreshold) = (true, 0);
            scrolling.patchLimit = ClipmapScrollingPatchLimit.Ask(scrolling.patchLimit);
            scrolling.dividePatch = EnableDividePatch.Ask(scrolling.dividePatch);
            scrolling.dividePatchOnlyIfLargeArea = EnableDividePatchOnlyIfLargeArea.Ask(scrolling.dividePatchOnlyIfLargeArea);
            var packed = ASTC_encoder == null ? null
                : GPUTextureCompressor.CreateAstcTexture(GPUTextureCompressor.FormatOf(astcBlockSize), side, side, 1, srgb: false);
            // Ground has its place in the texture by its position modulo the window, so what is
            // shown may run across the edge; Repeat joins the two sides.
            var drawn = packed != null ? null : new RenderTexture(side, side, RTFormat, linear: true) { Wrap = TextureWrap.Repeat };
            Texture texture = packed ?? (Texture)drawn!;
            texture.Name = (packed != null ? "AstcRVT" : "RVT") + i;
            terrainMaterial.SetTexture(clipmapNames[i], texture);
            clipmapVTs.Add(new(i, scrolling, drawn, packed));
        }
        terrainMaterial.SetFloat(ShaderConstants.RVTSize, side);
        terrainMaterial.SetInt(ShaderConstants.ClipmapCount, ClipmapLevelCount);
        terrainMaterial.SetVector(patchScale, new(ClipmapBasePatchSize * ClipmapPatchCount, ClipmapBasePatchSize * ClipmapPatchCount, 0, 0));
        if (enableAccurateLod) FitLayers();
    }

    // No layer is baked from a larger picture than the texels can show.
    void FitLayers() {
        var size = terrainMaterial!.GetVector(terrainDataSize);
        var tiles = terrainMaterial.GetVectors(tilingOffset);
        float pixels = terrainMaterial.GetFloat(splatSize), window = 4 * ClipmapBasePatchSize;
        // The mip level at which a layer has about one texel for each baked one. A layer of 1024
        // texels, repeated 200 times over 960 metres, has 20 repeats in a window of 96; 20480 /
        // 1536 is 13.3, whose log2 of 3.7 becomes 3. The less repeated axis counts, and a layer
        // coarser than the bake gets 0.
        for (int i = 0; i < Math.Min(Math.Min(terrainMaterial.GetInt(splatCount), tiles.Length), splatLod.Length); i++)
            splatLod[i] = MathF.Max(0, MathF.Truncate(MathF.Log2(pixels * Math.Min(window / size.X * tiles[i].X, window / size.Z * tiles[i].Y) / side)));
        terrainMaterial.SetFloats(splatLodName, splatLod);
    }

    /// <summary>
    /// Runs before the levels, the block size or the kind of bake change. The zeros in LTRBs tell
    /// Shown that nothing has been shown yet. horizonBakeTexture is left to HorizonBake.
    /// </summary>
    public void DisposeClipmapVTs() {
        foreach (var (_, scrolling, drawn, packed) in clipmapVTs) {
            scrolling.Dispose();
            drawn.DestroyNow();
            packed.DestroyNow();
        }
        clipmapVTs.Clear();
        waitingPatches.Clear();
        Array.Clear(LTRBs);
        ASTC_encoder?.Dispose();
        ASTC_encoder = null;
        wholeBake?.Dispose();
        wholeBake = null;
    }

    /// <summary>Bakes one region into its place in a level.</summary>
    void RuntimeBake(CommandList commands, RenderTexture texture, in ScrollingManager.WorldRegionToUVRegion region, int patch, int id) {
        float window = patch * ClipmapPatchCount;
        // The start of the window-sized tile in which the region lies; Floor keeps this right for
        // negative ground. With a window of 96, a region from -24 to 0 is in the tile at -96, and
        // a first UV of 0.75 leads back to 0.75 * 96 - 96 = -24.
        float x = window * MathF.Floor(region.LT_World.X / window), z = window * MathF.Floor(region.LT_World.Z / window);
        var (first, last) = (region.LT_UV, region.RB_UV);
        var place = new Vector4((last.X - first.X) * window, (last.Y - first.Y) * window, first.X * window + x, first.Y * window + z);
        // The projection spans the whole tile, so the patch lands at its own place in the texture.
        Bake(commands, texture, place, window, id, Matrix4.Orthographic(x, x + window, z, z + window, 0.1f, 100));
    }

    /// <summary>Bakes a region patch by patch, and packs each into its place in a level.</summary>
    void RuntimeBake(CommandList commands, Texture2D astc, in ScrollingManager.WorldRegionToUVRegion region, int patch, int id) {
        int count = ClipmapPatchCount, texels = side / count;
        // Holds one patch at a time, so each must be packed before the next is drawn over it.
        var drawn = RenderTexture.Rent(texels, texels, linear: true);
        for (int z = (int)region.LT_World.Z; z < region.RB_World.Z; z += patch)
            for (int x = (int)region.LT_World.X; x < region.RB_World.X; x += patch) {
                var fromAbove = Matrix4.Orthographic(x, x + patch, z, z + patch, 0.1f, 100);
                Bake(commands, drawn, new(patch, patch, x, z), patch * count, id, fromAbove);
                ASTC_encoder!.CompressTextureToPos(commands, drawn, astc, 0, TexelOf(x), TexelOf(z), mip: false);
            }
        drawn.Return();

        // The remainder keeps the sign, so count is added and the remainder taken again: for -24,
        // with patches of 24 and 4 a side, -1 becomes 3, which begins at texel 1152 of 1536.
        int TexelOf(int at) => (at / patch % count + count) % count * texels;
    }

    void Bake(CommandList commands, RenderTexture target, Vector4 sizeAndCorner, float window, int id, Matrix4 projection) {
        var place = renderParams?.localToWorldTransform.C3 ?? default;
        SetBake(sizeAndCorner, new(window, window, place.X, place.Z), enableAccurateLod ? -1 : id, projection);
        commands.SetTarget(target);
        commands.Draw(bakeMesh!, Matrix4.Identity, terrainMaterial!, 0, bakeIndex, bakeMPB);
    }

    /// <summary>Bakes the whole terrain once, for what lies beyond the levels.</summary>
    void HorizonBake(CommandList commands) {
        // RecreateClipmapVTs has just set horizonBake from the view to the horizon;
        // EnableHorizonRVT, if installed, overrules it.
        horizonBake = EnableHorizonRVT.Ask(horizonBake);
        terrainMaterial!.SetKeyword("_HORIZONVIEW", horizonBake);
        if (!horizonBake) {
            GPUDrivenTerrainManager.SafeDestoryObject(horizonBakeTexture);
            horizonBakeTexture = null;
            return;
        }
        var size = terrainMaterial.GetVector(terrainDataSize);
        horizonRTPixelsPerMeter = HorizonRVTPixelsPerMeter.Ask(horizonRTPixelsPerMeter);
        int most = Gpu.IsSoftware ? MostSavedSide : (int)Gpu.Limit(GpuLimit.TextureSize);
        int width = Math.Clamp(horizonRTPixelsPerMeter * (int)MathF.Ceiling(size.X), 1, most);
        int height = Math.Clamp(horizonRTPixelsPerMeter * (int)MathF.Ceiling(size.Z), 1, most);
        if (ASTC_encoder != null) {
            most = HorizonRVTMaxSize.Ask(_MAX_HORIZON_BAKE_TEXTURE_SIZE);
            (width, height) = (ASTC_encoder.AlignSize(width, most, mip: true), ASTC_encoder.AlignSize(height, most, mip: true));
        }
        var format = ASTC_encoder != null ? GPUTextureCompressor.FormatOf(astcBlockSize) : RTFormat;
        // The bake is repeated only when the format or size differs or the texture is gone.
        if (horizonBakeTexture.Alive() && (horizonBakeTexture.Format, horizonBakeTexture.Width, horizonBakeTexture.Height) == (format, width, height)) return;
        GPUDrivenTerrainManager.SafeDestoryObject(horizonBakeTexture);
        var drawn = new RenderTexture(width, height, RTFormat, mips: true, linear: true) { Filter = TextureFilter.Trilinear };
        int finest = ClipmapBasePatchSize * ClipmapPatchCount;
        SetBake(new(size.X, size.Z, 0, 0), new(finest, finest, 0, 0), -1, Matrix4.Orthographic(0, size.X, 0, size.Z, 0.1f, 100));
        commands.SetTarget(drawn);
        commands.Draw(bakeMesh!, Matrix4.Identity, terrainMaterial, 0, bakeIndex, bakeMPB);
        horizonBakeTexture = drawn;
        if (ASTC_encoder != null) {
            // Stops where the shorter side is still one block: 1536 / 6 is 256, so 8 halvings and
            // 9 levels, the last of 6 texels.
            int mips = BitOperations.Log2((uint)(Math.Min(width, height) / astcBlockSize)) + 1;
            var packed = GPUTextureCompressor.CreateAstcTexture(format, width, height, mips, srgb: false);
            ASTC_encoder.CompressTextureToPos(commands, drawn, packed, 0, 0, 0, mip: true);
            drawn.DestroyNow();
            horizonBakeTexture = packed;
        }
        (horizonBakeTexture.Name, horizonBakeTexture.Wrap) = ("horizonBake RT", TextureWrap.Clamp);
        terrainMaterial.SetTexture(horizonTex, horizonBakeTexture);
    }

    /// <summary>
    /// The bakes share bakeMPB, so all six values are set each time; one left out would carry over
    /// from the bake before.
    /// </summary>
    void SetBake(Vector4 sizeAndCorner, Vector4 windowAndPlace, int id, Matrix4 projection) {
        bakeMPB.SetVector(patchScaleOffset, sizeAndCorner);
        bakeMPB.SetVector(patchScale, windowAndPlace);
        bakeMPB.SetFloat(clipmapID, id);
        bakeMPB.SetMatrix(downView, downViewMatrix);
        bakeMPB.SetMatrix(downProjection, projection);
        // The size of one step in the 5, 6 and 5 bits of Rgb565; other formats get zeros.
        bakeMPB.SetVector(steps, RTFormat == TextureFormat.Rgb565 ? new(1 / 31f, 1 / 63f, 1 / 31f, 0) : default);
    }
}
