using Engine.Native;

namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>Writes what shaders read of each instance.</summary>
static unsafe class BatchBufferUtils {
    /// <summary>One value of some neighbours in a batch, side by side.</summary>
    public static void FillBatchBuffer(ShaderParameterMetaData parameter, ReadOnlySpan<PointerWrap<DrawInfo>> drawInfos, byte* to) {
        foreach (var drawInfo in drawInfos) {
            if (Source(parameter.NameID, drawInfo.Ptr->MeshRendererProxy) is var from && from != null) Buffer.MemoryCopy(from, to, parameter.Size, parameter.Size);
            to += parameter.Size;
        }
    }

    static void* Source(int name, MeshRendererProxy* renderer) =>
        name == PropertyIDs.ObjectToWorld ? &renderer->ObjectToWorld
        : name == PropertyIDs.WorldToObject ? &renderer->WorldToObject
        : name == PropertyIDs.LightmapST || name == PropertyIDs.SHCoefficients ? &renderer->LightingData : null;
}
