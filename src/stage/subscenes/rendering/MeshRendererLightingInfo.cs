using System.Numerics;
using System.Runtime.InteropServices;

namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>Light that was measured at the place of a renderer, or where its own light lies in a lightmap.</summary>
[StructLayout(LayoutKind.Explicit, Size = 128)]
public struct MeshRendererLightingInfo {
    /// <summary>Scale and offset. It shares its place with the first of the measured ones.</summary>
    [FieldOffset(0)] public Vector4 LightMapST;
    [FieldOffset(0)] public Vector4 SHAr;
    [FieldOffset(16)] public Vector4 SHAg;
    [FieldOffset(32)] public Vector4 SHAb;
    [FieldOffset(48)] public Vector4 SHBr;
    [FieldOffset(64)] public Vector4 SHBg;
    [FieldOffset(80)] public Vector4 SHBb;
    [FieldOffset(96)] public Vector4 SHC;
    [FieldOffset(112)] public Vector4 ProbesOcclusion;
}
