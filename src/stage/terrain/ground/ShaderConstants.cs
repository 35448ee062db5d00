/*
 * Gives terrain code one shared set of names for the values that its shaders and kernels take.
 * Each string becomes a ValueName once, when the class is initialised, and the fields are
 * read-only after that. The code that passes a value uses the field, so a spelling is kept in one
 * place only.
 */
using Engine.Graphics;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>The values of terrain shaders and kernels by their names.</summary>
public static class ShaderConstants {
    /// <summary>
    /// The string is what has to match the shader, not the field: NodeEvaluation stands for
    /// "_NodeEvaluationC", and LodMap has an underscore where LodMapWidth has none. A misspelt
    /// string still compiles.
    /// </summary>
    public static readonly ValueName
        SquareTerrainSize = "_SquareTerrainSize", QuadSize = "_QuadSize", NodePatchNum = "Node_Patch_Num",
        PowerOfTwoNode_Patch_Num = "PowerOfTwoNode_Patch_Num", PatchQuadNum = "_PatchQuadNum",
        CameraPositionWS = "_CameraPositionWS", CameraFrustumPlanes = "_CameraFrustumPlanes",
        PassLOD = "PassLOD", MaxLOD = "_MaxLOD", ForceLodBias = "ForceLodBias", WorldLodParams = "WorldLodParams",
        LodMap = "_LodMap", LodMapWidth = "LodMapWidth", LodMapHeight = "LodMapHeight",
        AppendNodeList = "AppendNodeList", ConsumeNodeList = "ConsumeNodeList",
        AppendFinalNodeList = "AppendFinalNodeList", FinalNodeList = "FinalNodeList",
        NodeEvaluation = "_NodeEvaluationC", CachedkC = "_CachedkC", ScreenPercentage = "_ScreenPercentage",
        BoundsHeightRedundance = "_BoundsHeightRedundance", HizDepthBias = "_HizDepthBias",
        QuadTreeTexture = "QuadTreeTexture", MinMaxHeight = "_MinMaxHeight",
        MinMaxHeightTexture = "MinMaxHeightTexture", MinMaxHeightTextureWidth = "MinMaxHeightTextureWidth",
        CulledPatchList = "CulledPatchList", PatchBoundsList = "PatchBoundsList", Offsets = "Offsets",
        WorldToNormalMapMatrix = "_WorldToNormalMapMatrix", ObjectToWorldMatrix = "_ObjectToWorldMatrix",
        WorldToViewMatrix = "_WorldToViewMatrix", ViewToProjectionMatrix = "_ViewToProjectionMatrix",
        IsInstanceIndirect = "_IsInstanceIndirect",
        ClipmapLTRBs = "_ClipmapLTRBs", ClipmapCount = "_ClipmapCount", RVTSize = "_RVTSize";
}
