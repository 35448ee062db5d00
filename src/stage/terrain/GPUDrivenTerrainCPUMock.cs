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
    static readonly ValueName patchPosition = "_PatchPosition", patchLODTrans = "_PatchLODTrans";

    readonly int lodMapWidth, lodMapHeight, _MinMaxHeightTextureWidth;
    readonly Vector4[] _PatchPositionListBuffer = [], _PatchLODTransListBuffer = [];
    bool buildLOD;

    // [0] nodes that the last pass has split, [1] those of the running one, [2] final nodes, [3] visible patches
    NativeArray<uint> FlagList;
    NativeArray<UInt2> maxLODNodeList, nodeListA, nodeListB;
    NativeArray<UInt4> finalNodeListBuffer;
    NativeArray<sbyte> LODMapBuffer;                      // for each node of the finest level the level that is drawn there, or -1
    NativeArray<Vector4> cameraFrustumPlanesF4, minMaxHeightColors;
    NativeArray<RenderPatch> CulledPatchList;
    JobHandle LODJobHandle, patchJobHandle;

    public GPUDrivenTerrainCPUMock(GPUDrivenTerrainAsset asset, GPUComputeMode inComputeMode) : base(asset, inComputeMode) {
        if (!checkAssetVaild(asset)) {
            Log.Info("Dispose the CPUMock Terrain On Construct");
            Dispose();
            return;
        }
        (_PatchPositionListBuffer, _PatchLODTransListBuffer) = (new Vector4[maxDrawNumInOneBatch], new Vector4[maxDrawNumInOneBatch]);
        maxLODNodeList = new((int)(nodeCountX * nodeCountY));
        for (uint x = 0, i = 0; x < nodeCountX; x++) for (uint y = 0; y < nodeCountY; y++) maxLODNodeList[(int)i++] = new(x, y);
        (FlagList, nodeListA, nodeListB, finalNodeListBuffer) = (new(10), new(maxNodeCount), new(maxNodeCount), new(maxNodeCount));
        (lodMapWidth, lodMapHeight) = ((int)nodeCountX << maxLOD, (int)nodeCountY << maxLOD);
        LODMapBuffer = new(lodMapWidth * lodMapHeight);
        CulledPatchList = new(maxNodeCount * asset.nodePatchNum * asset.nodePatchNum);
        cameraFrustumPlanesF4 = new(cameraFrustumPlanesV4.Length);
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
        LODMapBuffer.Span.Fill(-1);
        bool isOld = EnableDebugOldLOD?.Invoke() == true;
        LODJobHandle = Job.Run(new BuildLODJob {
            WorldLodParams = worldLodParams, _MaxLOD = (uint)maxLOD, LastLOD = forceLodBias, lodMapWidth = lodMapWidth, lodMapHeight = lodMapHeight, MinMaxHeightTextureWidth = _MinMaxHeightTextureWidth,
            _CameraPositionWS = isOld ? centerPosition : camera.Transform.Position, _NodeEvaluationC = nodeEvaluation, Node_Patch_Num = (uint)terrainAsset.nodePatchNum, _SquareTerrainSize = terrainAsset.terrainSize,
            _ObjectToWorldMatrix = renderParams!.localToWorldTransform, _EvaluateNodeMode = isOld ? EvaluateNodeMode.ScreenPercentage : renderParams.evaluateNodeMode,
            m_CachedkC = m_CachedkC, m_CachedSqrSplatDistance = m_CachedSqrSplatDistance, _CameraFrustumPlanes = cameraFrustumPlanesF4, MinMaxHeightTexture = minMaxHeightColors, FlagList = FlagList,
            ConsumeNodeListA = maxLODNodeList, AppendNodeList = nodeListB, SpareNodeList = nodeListA, AppendFinalNodeList = finalNodeListBuffer, _LodMap = LODMapBuffer
        });
    }

    public override void ScheduleBuildPatchJob() { if (buildLOD) BuildPatchs(); }

    /// <summary>Begins to choose patches of the nodes that were found.</summary>
    public void BuildPatchs() {
        LODJobHandle.Wait();
        patchJobHandle = Job.Each(new BuildPatchJob {
            WorldLodParams = worldLodParams, _MaxLOD = (uint)maxLOD, Node_Patch_Num = terrainAsset.nodePatchNum, MinMaxHeightTextureWidth = _MinMaxHeightTextureWidth, LodMapWidth = lodMapWidth, LodMapHeight = lodMapHeight,
            _SquareTerrainSize = terrainAsset.terrainSize, _ObjectToWorldMatrix = renderParams!.localToWorldTransform, _CameraFrustumPlanes = cameraFrustumPlanesF4, MinMaxHeightTexture = minMaxHeightColors,
            FlagList = FlagList, FinalNodeList = finalNodeListBuffer, CulledPatchList = CulledPatchList, _LodMap = LODMapBuffer
        }, (int)FlagList[2], 16);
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
        cameraFrustumPlanesV4.CopyTo(cameraFrustumPlanesF4.Span);
    }

    public override void Dispose() {
        patchJobHandle.Wait();
        LODJobHandle.Wait();
        base.Dispose();
        FlagList.Dispose();
        maxLODNodeList.Dispose();
        nodeListA.Dispose();
        nodeListB.Dispose();
        finalNodeListBuffer.Dispose();
        LODMapBuffer.Dispose();
        cameraFrustumPlanesF4.Dispose();
        minMaxHeightColors.Dispose();
        CulledPatchList.Dispose();
    }
}
