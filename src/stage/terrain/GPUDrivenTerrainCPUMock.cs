/*
 * Chooses the nodes and patches in view with jobs on native buffers, then draws the patches in
 * batches. The calls of a frame go in order: ScheduleBuildLODJob starts the nodes if the camera
 * changed, ScheduleBuildPatchJob waits for them and goes through their patches, and Render waits
 * for those and lets sight pick what is drawn. FlagList carries the counts from one step to the
 * next. The buffers are reused for each choice, so both job handles are waited for before they are
 * cleared or disposed.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Jobs;
using Engine.Native;
using Format;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>
/// A terrain whose nodes and patches are chosen by jobs. While the camera stands still, the last choice is drawn again.
/// </summary>
public sealed class GPUDrivenTerrainCPUMock : GPUDrivenTerrainBase {
    /// <summary>Patches of one draw, as many as the shader has places for.</summary>
    public const int maxDrawNumInOneBatch = 511;
    const int NodesForThreads = 2000;                   // with fewer, all is done before another thread has woken up
    static readonly ValueName patchPosition = "_PatchPosition", patchLODTrans = "_PatchLODTrans";

    /// <summary>
    /// The coarsest level the heights allow: 6 height levels and 4 patches a node give 6 - 1 - 2 =
    /// 3. It can lie above maxLOD, which a bias may have lowered.
    /// </summary>
    readonly int topLOD;
    readonly Vector4[] _PatchPositionListBuffer = [], _PatchLODTransListBuffer = [];
    readonly List<ShaderValues> batches = [];           // what each draw brings; it stays on the GPU as long as the choice does
    readonly PatchesInSight? sight;
    /// <summary>
    /// isLarge is taken from the last choice, since the number of nodes isn't known when the next
    /// one starts. isChoiceNew makes Render fill the batches again.
    /// </summary>
    bool buildLOD, isLarge = true, isChoiceNew = true;
    int horizon;                                        // that they were chosen before
    (bool, bool, bool, bool) kindsOfLight;              // that the draws bring

    // [2] final nodes, [3] visible patches
    NativeArray<uint> FlagList;
    NativeArray<TerrainLevel> levels;
    NativeArray<UInt2> parents;                          // of each level, one after another
    NativeArray<UInt4> finalNodeListBuffer;
    LodMap LODMapBuffer;
    NativeArray<Vector4> minMaxHeightColors;
    BoxesInView boxes;
    NativeArray<RenderPatch> CulledPatchList;
    JobHandle LODJobHandle, patchJobHandle;

    public GPUDrivenTerrainCPUMock(GPUDrivenTerrainAsset asset, GPUComputeMode inComputeMode) : base(asset, inComputeMode) {
        // The base constructor has made its meshes by now, so a refused asset needs Dispose. That
        // clears enable, by which the controller sees the refusal; native buffers and sight are
        // not made.
        if (!checkAssetVaild(asset)) {
            Log.Info("Dispose the CPUMock Terrain On Construct");
            Dispose();
            return;
        }
        (_PatchPositionListBuffer, _PatchLODTransListBuffer) = (new Vector4[maxDrawNumInOneBatch], new Vector4[maxDrawNumInOneBatch]);
        (FlagList, finalNodeListBuffer) = (new(10), new(maxNodeCount, clear: false));
        LODMapBuffer = new((int)nodeCountX << maxLOD, (int)nodeCountY << maxLOD);
        // Room for the worst case, every finest node with all its patches: 1024 * 4 * 4 = 16384.
        CulledPatchList = new(maxNodeCount * asset.nodePatchNum * asset.nodePatchNum, clear: false);       // megabytes of which a choice takes a few places
        minMaxHeightColors = MinMaxHeights.Read(asset, out int mips);
        topLOD = mips - 1 - BitOperations.Log2((uint)asset.nodePatchNum);
        levels = new(topLOD + 2);
        parents = new(maxNodeCount / 3 + 1, clear: false);             // a quarter for the first level, a sixteenth for the next …
        FillLevels();
        sight = new(levels, asset.terrainSize.Y);
    }

    unsafe void FillLevels() {
        int width = terrainAsset.minMaxHeightMipmap![0]!.Width, patches = terrainAsset.nodePatchNum;
        var heights = minMaxHeightColors.Pointer;
        var places = parents.Pointer;
        var size = terrainAsset.terrainSize;
        for (int lod = 0; lod <= topLOD; lod++) {
            // A pixel of mip lod covers one patch, and one log2(patches) mips further on covers a
            // node. With 4 patches and heights 128 wide, level 1 has rows of 64 patches and 16
            // nodes.
            int mip = lod + BitOperations.Log2((uint)patches), across = (int)Math.Max(nodeCountX, nodeCountY) << maxLOD >> lod;
            bool hasParents = lod > 0 && lod < maxLOD;
            float node = GPUDrivenCPUMockUtil.GetNodeSize((uint)maxLOD, 0, worldLodParams) * (1 << lod), patch = node / patches;
            levels[lod] = new() {
                NodeSize = node, PatchSize = patch, NodesX = (uint)MathF.Ceiling(size.X / node), NodesZ = (uint)MathF.Ceiling(size.Z / node),
                PatchesX = (uint)MathF.Ceiling(size.X / patch), PatchesZ = (uint)MathF.Ceiling(size.Z / patch),
                NodeRow = width >> mip, PatchRow = width >> lod,
                NodeHeights = heights + GPUDrivenCPUMockUtil.GetHeightsOffset(width, mip),
                PatchHeights = heights + GPUDrivenCPUMockUtil.GetHeightsOffset(width, lod),
                Parents = hasParents ? places : null
            };
            // For a side of 4 coarsest nodes and maxLOD 3, levels 1 and 2 take 16 * 16 + 8 * 8 =
            // 320 of the 342 places. These and the height pointers lead into the other arrays,
            // which must live as long as levels is in use.
            if (hasParents) places += across * across;
        }
    }

    /// <summary>Patches that the last choice has found in view.</summary>
    internal ReadOnlySpan<RenderPatch> VisiblePatches {
        get {
            // Waiting comes first, as the job still raises the count. A terrain that was refused
            // has an empty list and gives an empty span.
            patchJobHandle.Wait();
            return CulledPatchList.Length == 0 ? default : CulledPatchList.Span[..(int)Math.Min(FlagList[3], (uint)CulledPatchList.Length)];
        }
    }

    public override void ScheduleBuildLODJob(RenderView view) {
        buildLOD = FollowCamera(view.Camera);
        if (buildLOD) Dispatch(view.Camera);
    }

    /// <summary>Begins to choose nodes.</summary>
    public void Dispatch(Camera camera) {
        // Jobs of the last choice may still be using the buffers that are cleared below.
        patchJobHandle.Wait();
        LODJobHandle.Wait();
        UpdateCameraFrustumPlanes(camera);
        FlagList.Span.Clear();
        LODMapBuffer.Clear(maxLOD + 1);
        var toWorld = renderParams!.localToWorldTransform;
        // Kept for BuildPatchs, so that patches are tested against the same view as their nodes.
        boxes = new(cameraFrustumPlanesV4, toWorld);
        bool isOld = EnableDebugOldLOD.Ask(false);
        var job = new BuildLODJob {
            TopLOD = (uint)topLOD, _MaxLOD = (uint)maxLOD, LastLOD = forceLodBias,
            _CameraPositionWS = isOld ? centerPosition : camera.Transform.Position,
            _EvaluateNodeMode = isOld ? EvaluateNodeMode.ScreenPercentage : renderParams.evaluateNodeMode, _NodeEvaluationC = nodeEvaluation,
            TerrainHeight = terrainAsset.terrainSize.Y, _ObjectToWorldMatrix = toWorld,
            m_CachedkC = m_CachedkC, m_CachedSqrSplatDistance = m_CachedSqrSplatDistance,
            Boxes = boxes, _LodMap = LODMapBuffer, Levels = levels, FlagList = FlagList, AppendFinalNodeList = finalNodeListBuffer
        };
        if (isLarge) LODJobHandle = Job.Run(job); else job.Run();
    }

    /// <summary>For measuring the first half alone.</summary>
    internal void WaitForNodes() => LODJobHandle.Wait();

    public override void ScheduleBuildPatchJob() {
        if (!buildLOD) return;
        buildLOD = false;                               // once for each choice of nodes: the list has room for no more
        BuildPatchs();
    }

    /// <summary>Begins to choose patches of the nodes that were found.</summary>
    public void BuildPatchs() {
        // The number of nodes in FlagList[2] is final just when this job has ended.
        LODJobHandle.Wait();
        var job = new BuildPatchJob {
            Node_Patch_Num = terrainAsset.nodePatchNum, TerrainHeight = terrainAsset.terrainSize.Y, Boxes = boxes, _LodMap = LODMapBuffer, Levels = levels,
            FlagList = FlagList, FinalNodeList = finalNodeListBuffer, CulledPatchList = CulledPatchList
        };
        isChoiceNew = true;
        int nodes = (int)FlagList[2];
        isLarge = nodes >= NodesForThreads;
        // With 1999 nodes the work is done here before the call returns, with 2000 it goes to
        // threads and VisiblePatches waits for it.
        if (isLarge) patchJobHandle = Job.Each(job, nodes, 16); else job.RunAll(nodes);
    }

    public override bool Render(RenderView view, CommandList commands) {
        if (isChoiceNew || horizon != view.Horizon.Mark) {
            (isChoiceNew, horizon) = (true, view.Horizon.Mark);
            // A moved horizon alone leads here too; the patches found in view are then sifted
            // again without new jobs.
            sight!.Choose(VisiblePatches, renderParams!.localToWorldTransform, view.Horizon);
        }
        if (!HasHoles) sight!.Show();                   // through holes one sees what lies behind
        var patches = sight!.Patches;
        // 1200 patches make three draws of 511, 511 and 178. Batches are added when first needed
        // and kept when fewer are drawn later.
        for (int first = 0, batch = 0; first < patches.Length; first += maxDrawNumInOneBatch, batch++) {
            int count = Math.Min(maxDrawNumInOneBatch, patches.Length - first);
            if (batch == batches.Count) {
                batches.Add(new());
                batches[batch].CopyFrom(renderMPB);
            }
            if (isChoiceNew) Fill(batches[batch], patches.Slice(first, count));
            commands.DrawMany(patchMesh!, count, terrainMaterial!, values: batches[batch]);
        }
        isChoiceNew = false;
        return true;
    }

    void Fill(ShaderValues batch, ReadOnlySpan<RenderPatch> patches) {
        for (int i = 0; i < patches.Length; i++) {
            ref readonly var patch = ref patches[i];
            _PatchPositionListBuffer[i] = new(patch.position, patch.lod, 0);
            _PatchLODTransListBuffer[i] = new(patch.lodTrans.x, patch.lodTrans.y, patch.lodTrans.z, patch.lodTrans.w);
        }
        // The arrays are handed over whole. Places past patches.Length keep older values, which
        // the count given to DrawMany leaves out.
        batch.SetVectors(patchPosition, _PatchPositionListBuffer);
        batch.SetVectors(patchLODTrans, _PatchLODTransListBuffer);
    }

    public override void InitRenderMPB() {
        base.InitRenderMPB();
        var now = KindsOfLight;
        // Batches can be updated in place just when the same kinds of texture are there, because
        // GiveLight removes nothing. Otherwise they are dropped, and isChoiceNew has to be set
        // with that, or the new ones would be drawn without patches.
        if (now == kindsOfLight && now.Item1) {         // other light of the same kind: their patches stay on the GPU
            foreach (var batch in batches) GiveLight(batch);
            return;
        }
        kindsOfLight = now;
        batches.Clear();
        isChoiceNew = true;
    }

    public override void EnsureTerrainMaterial() {
        InitRenderMPB();
        terrainMaterial!.SetFloat(ShaderConstants.IsInstanceIndirect, 0);
        if (terrainAsset.bakedTerrainMaterial is { } baked && baked.Alive()) baked.SetFloat(ShaderConstants.IsInstanceIndirect, 0);
    }

    public override void Dispose() {
        // Both jobs must have ended before their native memory is released.
        patchJobHandle.Wait();
        LODJobHandle.Wait();
        base.Dispose();
        FlagList.Dispose();
        levels.Dispose();
        parents.Dispose();
        finalNodeListBuffer.Dispose();
        LODMapBuffer.Dispose();
        minMaxHeightColors.Dispose();
        CulledPatchList.Dispose();
    }
}
