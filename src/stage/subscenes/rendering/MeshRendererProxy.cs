using System.Numerics;
using System.Runtime.InteropServices;

namespace Vexmoor.CustomScene.Runtime.Rendering;

public enum MeshRendererProxyState : byte {
    /// <summary>Not drawn: of a higher quality, or without a mesh.</summary>
    NotCreated,
    /// <summary>Its place is still being worked out.</summary>
    NotInitialized,
    Initialized
}

/// <summary>A mesh renderer of a piece, in native memory that jobs read.</summary>
public struct MeshRendererProxy {
    public uint BatchMeshID;
    public int ShadowCastingMode;
    public uint RenderingLayerMask;
    public Matrix3x4 ObjectToWorld, WorldToObject;
    public MeshRendererLightingInfo LightingData;
    /// <summary>Its part of the piece's draw infos.</summary>
    public int DrawInfoOffset, DrawInfoCount;
    public CustomLightingMode LightingMode;
    public bool ReceiveShadows;
    public byte Layer;
    /// <summary>Its bit among those that say what a view sees.</summary>
    public int VisibleIndex;
    public MeshRendererProxyState State;
}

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
