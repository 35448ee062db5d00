using Engine.Assets;
using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>
/// Brings what a texture or buffer contains on the GPU, some frames later, so that nobody waits; with exact frames in the next one, so that all runs are
/// alike.
/// </summary>
internal sealed unsafe class ReadBack : Operation<byte[]> {
    readonly Asset source;
    readonly byte[] bytes;
    uint staging;
    nint fence;

    public ReadBack(Texture texture, int mip, int layer) {
        source = texture;
        bytes = new byte[texture.MipBytes(mip)];
        texture.KnownPixels(mip, layer).CopyTo(bytes);
        if (GlContext.Current is { } context && texture.GlId != 0) {
            var gl = context.Gl;
            Stage(gl);
            var info = texture.Info;
            texture.BeforeRead();
            gl.BindBuffer(BufferTargetARB.PixelPackBuffer, staging);
            var (w, h) = ((uint)texture.MipWidth(mip), (uint)texture.MipHeight(mip));
            if (info.IsBlocks) gl.GetCompressedTextureSubImage(texture.GlId, mip, 0, 0, layer, w, h, 1, (uint)bytes.Length, null);
            else gl.GetTextureSubImage(texture.GlId, mip, 0, 0, layer, w, h, 1, info.Pixels, info.Type, (uint)bytes.Length, null);
            gl.BindBuffer(BufferTargetARB.PixelPackBuffer, 0);
            fence = gl.FenceSync(SyncCondition.SyncGpuCommandsComplete, SyncBehaviorFlags.None);
        }
        Begin();
    }

    public ReadBack(GpuBuffer buffer) {
        source = buffer;
        bytes = new byte[buffer.Bytes];
        if (GlContext.Current is { } context && buffer.GlId != 0) {
            Stage(context.Gl);
            context.Gl.CopyNamedBufferSubData(buffer.GlId, staging, 0, 0, (nuint)bytes.Length);
            fence = context.Gl.FenceSync(SyncCondition.SyncGpuCommandsComplete, SyncBehaviorFlags.None);
        }
        Begin();
    }

    void Stage(GL gl) {
        staging = gl.CreateBuffer();
        gl.NamedBufferStorage(staging, (nuint)Math.Max(1, bytes.Length), null, (BufferStorageMask)GLEnum.ClientStorageBit);
    }

    protected override bool Advance(bool wait) {
        if (!source.Alive()) { Error = $"\"{source.Name}\" was destroyed before it was read"; Drop(); return true; }
        if (staging == 0) { Result = bytes; return true; }
        if (GlContext.Current is not { } context) { Error = "The GPU is gone"; return true; }
        var gl = context.Gl;
        var state = gl.ClientWaitSync(fence, SyncObjectMask.Bit, wait || Time.IsExact ? 5_000_000_000ul : 0);
        if (state == GLEnum.TimeoutExpired) return false;
        fixed (byte* to = bytes) gl.GetNamedBufferSubData(staging, 0, (nuint)bytes.Length, to);
        Drop();
        Result = bytes;
        return true;
    }

    void Drop() {
        if (staging == 0 || GlContext.Current is not { } context) return;
        context.Gl.DeleteSync(fence);
        context.Gl.DeleteBuffer(staging);
        staging = 0;
    }
}
