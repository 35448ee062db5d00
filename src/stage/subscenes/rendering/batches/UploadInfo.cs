namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>An order to copy up to 16 vectors, as the GPU reads it.</summary>
public struct UploadInfo {
    public uint SrcOffsetInFloat4, DstOffsetInFloat4, SizeInFloat4, Padding;
}
