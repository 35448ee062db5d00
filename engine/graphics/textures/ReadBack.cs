/*
 * Has the GPU copy the source into a staging buffer, puts a fence behind that copy, and fetches
 * the bytes in Advance once the fence has passed. Without a context or GPU object, staging stays 0
 * and what the CPU knows is the result. Drop gives back both fence and buffer.
 */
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
        // Empty when the CPU has no pixels of this mip; the bytes then stay zero.
        texture.KnownPixels(mip, layer).CopyTo(bytes);
        if (GlContext.Current is { } context && texture.GlId != 0) {
            var gl = context.Gl;
            Stage(gl);
            var info = texture.Info;
            // A render texture may have to make its smaller mips anew before they are copied.
            texture.BeforeRead();
            gl.BindBuffer(BufferTargetARB.PixelPackBuffer, staging);
            var (w, h) = ((uint)texture.MipWidth(mip), (uint)texture.MipHeight(mip));
            // While a pack buffer is bound, null means offset 0 in it, not an address.
            if (info.IsBlocks) gl.GetCompressedTextureSubImage(texture.GlId, mip, 0, 0, layer, w, h, 1, (uint)bytes.Length, null);
            else gl.GetTextureSubImage(texture.GlId, mip, 0, 0, layer, w, h, 1, info.Pixels, info.Type, (uint)bytes.Length, null);
            gl.BindBuffer(BufferTargetARB.PixelPackBuffer, 0);
            fence = context.Fences.Make();
        }
        Begin();
    }

    public ReadBack(GpuBuffer buffer) {
        source = buffer;
        bytes = new byte[buffer.Bytes];
        if (GlContext.Current is { } context && buffer.GlId != 0) {
            Stage(context.Gl);
            context.Gl.CopyNamedBufferSubData(buffer.GlId, staging, 0, 0, (nuint)bytes.Length);
            fence = context.Fences.Make();
        }
        Begin();
    }

    void Stage(GL gl) {
        staging = gl.CreateBuffer();
        // OpenGL refuses storage of 0 bytes, so an empty source still gets one.
        gl.NamedBufferStorage(staging, (nuint)Math.Max(1, bytes.Length), null, (BufferStorageMask)GLEnum.ClientStorageBit);
    }

    protected override bool Advance(bool wait) {
        // Comes first, so a destroyed source is an error even if its copy has arrived.
        if (!source.Alive()) { Error = $"\"{source.Name}\" was destroyed before it was read"; Drop(); return true; }
        if (staging == 0) { Result = bytes; return true; }
        if (GlContext.Current is not { } context) { Error = "The GPU is gone"; return true; }
        // With a limit of 0 this only asks; false leaves fence and staging for the next call.
        if (!context.Fences.IsPassed(fence, wait || Time.IsExact ? 5_000_000_000ul : 0)) return false;
        fixed (byte* to = bytes) context.Gl.GetNamedBufferSubData(staging, 0, (nuint)bytes.Length, to);
        Drop();
        Result = bytes;
        return true;
    }

    void Drop() {
        // Staging of 0 marks that nothing is held, so a second call does nothing.
        if (staging == 0 || GlContext.Current is not { } context) return;
        context.Fences.Give(fence);
        context.Gl.DeleteBuffer(staging);
        staging = 0;
    }
}
