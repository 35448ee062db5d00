using Engine.Native;

namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>Writes what shaders read of each instance.</summary>
static unsafe class BatchBufferUtils {
    /// <summary>One value of some neighbours in a batch, at least one, side by side. Zeros for a value that renderers don't have.</summary>
    public static void FillBatchBuffer(ShaderParameterMetaData parameter, ReadOnlySpan<PointerWrap<DrawInfo>> drawInfos, byte* to) {
        var first = drawInfos[0].Ptr->MeshRendererProxy;
        var source = (byte*)Source(parameter.NameID, first);
        if (source == null) {
            new Span<byte>(to, drawInfos.Length * parameter.Size).Clear();
            return;
        }
        nint place = (nint)(source - (byte*)first);     // the same in every renderer
        foreach (var drawInfo in drawInfos) {
            Buffer.MemoryCopy((byte*)drawInfo.Ptr->MeshRendererProxy + place, to, parameter.Size, parameter.Size);
            to += parameter.Size;
        }
    }

    static void* Source(int name, MeshRendererProxy* renderer) =>
        name == PropertyIDs.ObjectToWorld ? &renderer->ObjectToWorld
        : name == PropertyIDs.WorldToObject ? &renderer->WorldToObject
        : name == PropertyIDs.LightmapST || name == PropertyIDs.SHCoefficients ? &renderer->LightingData : null;
}
