/*
 * Looks up the ids under which RawBufferUploader.Bind attaches its buffers; the strings must match
 * the names in the shader.
 */
using Engine.Graphics;

namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>What the upload shader reads and writes.</summary>
public static class UploadShaderPropertyIds {
    public static readonly int UploadInfoBuffer = Shader.IdOf("UploadInfoBuffer");
    public static readonly int SrcBuffer = Shader.IdOf("SrcBuffer");
    public static readonly int DstBuffer = Shader.IdOf("DstBuffer");
    public static readonly int UploadInfoOffsetCount = Shader.IdOf("UploadInfo_Offset_Count");
}
