using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>How one kind of vertex data lies on the GPU. A stride of 0: there are none.</summary>
internal readonly record struct VertexFormat(int Stride, int Width, bool IsBytes);

/// <summary>A vertex array of OpenGL: where vertices come from, and the instances beside them.</summary>
internal sealed class VertexArray {
    const uint instance = Mesh.InstanceLocation, number = instance + 4, batch = instance + 5;
    const uint AllInstances = 1 << 30;
    int chunk;                                          // where instances come from
    bool hasRecords, hasNumbers;

    /// <summary>What stands before the numbers of instances in a batch: where their places and their light begin.</summary>
    public const int BatchBytes = 8;

    public readonly uint Id;

    public VertexArray(GL gl, uint indices) {
        Id = gl.CreateVertexArray();
        gl.VertexArrayElementBuffer(Id, indices);
        gl.VertexArrayAttribBinding(Id, instance, instance);
        gl.VertexArrayAttribIFormat(Id, instance, 1, VertexAttribIType.UnsignedInt, 48);
        for (uint i = 1; i < 4; i++) {
            gl.VertexArrayAttribFormat(Id, instance + i, 4, VertexAttribType.Float, false, (i - 1) * 16);
            gl.VertexArrayAttribBinding(Id, instance + i, instance);
        }
        gl.VertexArrayBindingDivisor(Id, instance, 1);
        for (uint i = number; i <= batch; i++) {
            gl.VertexArrayAttribIFormat(Id, i, i == number ? 1 : 2, VertexAttribIType.UnsignedInt, 0);
            gl.VertexArrayAttribBinding(Id, i, i);
            gl.VertexArrayBindingDivisor(Id, i, i == number ? 1 : AllInstances);         // the second is the same for a whole draw
        }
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
        // Records and numbers lie side by side, so that nothing is switched between draws of both kinds.
        Switch(gl, ref hasRecords, stride > 0 && (hasRecords || stride > 4), instance, 4);
        Switch(gl, ref hasNumbers, stride > 0 && (hasNumbers || stride == 4), number, 2);
        if (stride == 0 || chunk == place.Chunk) return;
        chunk = place.Chunk;
        if (hasRecords) gl.VertexArrayVertexBuffer(Id, instance, place.Buffer, 0, InstanceRecord.Bytes);
        if (!hasNumbers) return;
        gl.VertexArrayVertexBuffer(Id, number, place.Buffer, BatchBytes, 4);
        gl.VertexArrayVertexBuffer(Id, batch, place.Buffer, 0, 4);
    }

    void Switch(GL gl, ref bool isOn, bool on, uint first, uint count) {
        if (isOn == on) return;
        (isOn, chunk) = (on, 0);
        for (uint i = first; i < first + count; i++) if (on) gl.EnableVertexArrayAttrib(Id, i); else gl.DisableVertexArrayAttrib(Id, i);
    }

    public void Delete(GlContext context) {
        context.ForgetVertices(Id);
        context.Gl.DeleteVertexArray(Id);
    }
}
