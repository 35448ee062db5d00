using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>How one kind of vertex data lies on the GPU. A stride of 0: there are none.</summary>
internal readonly record struct VertexFormat(int Stride, int Width, bool IsBytes);

/// <summary>A vertex array of OpenGL: where vertices come from, and the instances beside them.</summary>
internal sealed class VertexArray {
    const uint instance = Mesh.InstanceLocation;
    int chunk, instanceStride;                          // where instances come from, and the bytes of each

    public readonly uint Id;

    public VertexArray(GL gl, uint indices) {
        Id = gl.CreateVertexArray();
        gl.VertexArrayElementBuffer(Id, indices);
        gl.VertexArrayAttribBinding(Id, instance, instance);
        for (uint i = 1; i < 4; i++) {
            gl.VertexArrayAttribFormat(Id, instance + i, 4, VertexAttribType.Float, false, (i - 1) * 16);
            gl.VertexArrayAttribBinding(Id, instance + i, instance);
        }
        gl.VertexArrayBindingDivisor(Id, instance, 1);
    }

    /// <summary>From now on it reads this kind from there.</summary>
    public void Read(GL gl, uint kind, VertexFormat format, uint buffer, int offset) {
        gl.EnableVertexArrayAttrib(Id, kind);
        if (kind == Mesh.BonesLocation) gl.VertexArrayAttribIFormat(Id, kind, 4, VertexAttribIType.UnsignedByte, 0);
        else if (kind == Mesh.WeightsLocation) gl.VertexArrayAttribFormat(Id, kind, 4, VertexAttribType.UnsignedByte, true, 0);
        else gl.VertexArrayAttribFormat(Id, kind, format.Width, format.IsBytes ? VertexAttribType.UnsignedShort : VertexAttribType.Float, format.IsBytes, 0);
        gl.VertexArrayAttribBinding(Id, kind, kind);
        gl.VertexArrayVertexBuffer(Id, kind, buffer, offset, (uint)format.Stride);
    }

    /// <summary>Takes instances from a buffer, each draw from its first one on: whole records, only numbers (4 bytes), or nothing.</summary>
    public void UseInstances(GL gl, GpuStream.Place place, int stride) {
        int next = stride == 0 ? 0 : place.Chunk;
        if (chunk == next && instanceStride == stride) return;
        if (instanceStride != stride) {
            for (uint i = 0; i < 4; i++)
                if (i == 0 ? stride > 0 : stride > 4) gl.EnableVertexArrayAttrib(Id, instance + i); else gl.DisableVertexArrayAttrib(Id, instance + i);
            gl.VertexArrayAttribIFormat(Id, instance, 1, VertexAttribIType.UnsignedInt, stride > 4 ? 48u : 0);
        }
        if (stride > 0) gl.VertexArrayVertexBuffer(Id, instance, place.Buffer, 0, (uint)stride);
        (chunk, instanceStride) = (next, stride);
    }

    public void Delete(GlContext context) {
        context.ForgetVertices(Id);
        context.Gl.DeleteVertexArray(Id);
    }
}
