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

    readonly int lodMapWidth, lodMapHeight, _MinMaxHeightTextureWidth;
    readonly Vector4[] _PatchPositionListBuffer = [], _PatchLODTransListBuffer = [];
    bool buildLOD;

    // [2] final nodes, [3] visible patches
    NativeArray<uint> FlagList;
    NativeArray<UInt2> nodeListA, nodeListB;             // nodes that had to become finer
    NativeArray<UInt4> finalNodeListBuffer;
    NativeArray<sbyte> LODMapBuffer;                      // for each node of the finest level the level that is drawn there, or -1
    NativeArray<Vector4> minMaxHeightColors;
    FrustumPlanes planes;
    NativeArray<RenderPatch> CulledPatchList;
    JobHandle LODJobHandle, patchJobHandle;

    public GPUDrivenTerrainCPUMock(GPUDrivenTerrainAsset asset, GPUComputeMode inComputeMode) : base(asset, inComputeMode) {
        if (!checkAssetVaild(asset)) {
            Log.Info("Dispose the CPUMock Terrain On Construct");
            Dispose();
            return;
        }
        (_PatchPositionListBuffer, _PatchLODTransListBuffer) = (new Vector4[maxDrawNumInOneBatch], new Vector4[maxDrawNumInOneBatch]);
        (FlagList, nodeListA, nodeListB, finalNodeListBuffer) = (new(10), new(maxNodeCount), new(maxNodeCount), new(maxNodeCount));
        (lodMapWidth, lodMapHeight) = ((int)nodeCountX << maxLOD, (int)nodeCountY << maxLOD);
        LODMapBuffer = new(lodMapWidth * lodMapHeight);
        CulledPatchList = new(maxNodeCount * asset.nodePatchNum * asset.nodePatchNum);
        _MinMaxHeightTextureWidth = asset.minMaxHeightMipmap![0]!.Width;
        minMaxHeightColors = MinMaxHeights.Read(asset);
    }

    /// <summary>Patches that the last choice has found in view.</summary>
    internal ReadOnlySpan<RenderPatch> VisiblePatches {
        get {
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
        patchJobHandle.Wait();
        LODJobHandle.Wait();
        UpdateCameraFrustumPlanes(camera);
        FlagList.Span.Clear();
        bool isOld = EnableDebugOldLOD?.Invoke() == true;
        LODJobHandle = Job.Run(new BuildLODJob {
            WorldLodParams = worldLodParams, _MaxLOD = (uint)maxLOD, LastLOD = forceLodBias, lodMapWidth = lodMapWidth, lodMapHeight = lodMapHeight, MinMaxHeightTextureWidth = _MinMaxHeightTextureWidth,
            _CameraPositionWS = isOld ? centerPosition : camera.Transform.Position, _NodeEvaluationC = nodeEvaluation, Node_Patch_Num = (uint)terrainAsset.nodePatchNum, _SquareTerrainSize = terrainAsset.terrainSize,
            _ObjectToWorldMatrix = renderParams!.localToWorldTransform, _EvaluateNodeMode = isOld ? EvaluateNodeMode.ScreenPercentage : renderParams.evaluateNodeMode,
            m_CachedkC = m_CachedkC, m_CachedSqrSplatDistance = m_CachedSqrSplatDistance, _CameraFrustumPlanes = planes, MinMaxHeightTexture = minMaxHeightColors, FlagList = FlagList,
            nodeListA = nodeListA, nodeListB = nodeListB, AppendFinalNodeList = finalNodeListBuffer, _LodMap = LODMapBuffer
        });
    }

    /// <summary>For measuring the first half alone.</summary>
    internal void WaitForNodes() => LODJobHandle.Wait();

    public override void ScheduleBuildPatchJob() { if (buildLOD) BuildPatchs(); }

    /// <summary>Begins to choose patches of the nodes that were found.</summary>
    public void BuildPatchs() {
        LODJobHandle.Wait();
        var job = new BuildPatchJob {
            WorldLodParams = worldLodParams, _MaxLOD = (uint)maxLOD, Node_Patch_Num = terrainAsset.nodePatchNum, MinMaxHeightTextureWidth = _MinMaxHeightTextureWidth, LodMapWidth = lodMapWidth, LodMapHeight = lodMapHeight,
            _SquareTerrainSize = terrainAsset.terrainSize, _ObjectToWorldMatrix = renderParams!.localToWorldTransform, _CameraFrustumPlanes = planes, MinMaxHeightTexture = minMaxHeightColors,
            FlagList = FlagList, FinalNodeList = finalNodeListBuffer, CulledPatchList = CulledPatchList, _LodMap = LODMapBuffer
        };
        int nodes = (int)FlagList[2];
        if (nodes >= NodesForThreads) patchJobHandle = Job.Each(job, nodes, 16);
        else for (int i = 0; i < nodes; i++) job.Run(i);
    }

    public override bool Render(RenderView view, CommandList commands) {
        var patches = VisiblePatches;
        for (int first = 0; first < patches.Length; first += maxDrawNumInOneBatch) {
            int count = Math.Min(maxDrawNumInOneBatch, patches.Length - first);
            for (int i = 0; i < count; i++) {
                ref readonly var patch = ref patches[first + i];
                _PatchPositionListBuffer[i] = new(patch.position, patch.lod, 0);
                _PatchLODTransListBuffer[i] = new(patch.lodTrans.x, patch.lodTrans.y, patch.lodTrans.z, patch.lodTrans.w);
            }
            renderMPB.SetVectors(patchPosition, _PatchPositionListBuffer);
            renderMPB.SetVectors(patchLODTrans, _PatchLODTransListBuffer);
            commands.DrawMany(patchMesh!, count, terrainMaterial!, values: renderMPB);
        }
        return true;
    }

    public override void EnsureTerrainMaterial() {
        InitRenderMPB();
        terrainMaterial!.SetFloat(ShaderConstants.IsInstanceIndirect, 0);
        if (terrainAsset.bakedTerrainMaterial is { } baked && baked.Alive()) baked.SetFloat(ShaderConstants.IsInstanceIndirect, 0);
    }

    public override void UpdateCameraFrustumPlanes(Camera camera) {
        base.UpdateCameraFrustumPlanes(camera);
        planes = new(cameraFrustumPlanesV4);
    }

    public override void Dispose() {
        patchJobHandle.Wait();
        LODJobHandle.Wait();
        base.Dispose();
        FlagList.Dispose();
        nodeListA.Dispose();
        nodeListB.Dispose();
        finalNodeListBuffer.Dispose();
        LODMapBuffer.Dispose();
        minMaxHeightColors.Dispose();
        CulledPatchList.Dispose();
    }
}
