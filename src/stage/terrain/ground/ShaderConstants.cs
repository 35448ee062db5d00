using Engine.Graphics;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>The values of terrain shaders and kernels by their names.</summary>
public static class ShaderConstants {
    public static readonly ValueName SquareTerrainSize = "_SquareTerrainSize", QuadSize = "_QuadSize", CameraPositionWS = "_CameraPositionWS", CameraFrustumPlanes = "_CameraFrustumPlanes", PassLOD = "PassLOD",
        ForceLodBias = "ForceLodBias", AppendFinalNodeList = "AppendFinalNodeList", FinalNodeList = "FinalNodeList", AppendNodeList = "AppendNodeList", ConsumeNodeList = "ConsumeNodeList",
        NodeEvaluation = "_NodeEvaluationC", CachedkC = "_CachedkC", WorldLodParams = "WorldLodParams", LodMap = "_LodMap", BoundsHeightRedundance = "_BoundsHeightRedundance", HizDepthBias = "_HizDepthBias",
        QuadTreeTexture = "QuadTreeTexture", MinMaxHeightTexture = "MinMaxHeightTexture", CulledPatchList = "CulledPatchList", PatchBoundsList = "PatchBoundsList", MaxLOD = "_MaxLOD", NodePatchNum = "Node_Patch_Num",
        PowerOfTwoNode_Patch_Num = "PowerOfTwoNode_Patch_Num", PatchQuadNum = "_PatchQuadNum", Offsets = "Offsets", MinMaxHeight = "_MinMaxHeight", MinMaxHeightTextureWidth = "MinMaxHeightTextureWidth",
        LodMapWidth = "LodMapWidth", LodMapHeight = "LodMapHeight", WorldToNormalMapMatrix = "_WorldToNormalMapMatrix", ObjectToWorldMatrix = "_ObjectToWorldMatrix", WorldToViewMatrix = "_WorldToViewMatrix",
        ViewToProjectionMatrix = "_ViewToProjectionMatrix", ScreenPercentage = "_ScreenPercentage", IsInstanceIndirect = "_IsInstanceIndirect", ClipmapLTRBs = "_ClipmapLTRBs", ClipmapCount = "_ClipmapCount", RVTSize = "_RVTSize";
}
