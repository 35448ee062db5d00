using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>How one kind of vertex data lies on the GPU. A stride of 0: there are none.</summary>
internal readonly record struct VertexFormat(int Stride, int Width, bool IsBytes);

/// <summary>Where vertices come from, and the instances beside them: a vertex array of OpenGL, made when it is first used.</summary>
internal sealed class VertexArray(uint indices) {
    const uint instance = Mesh.InstanceLocation, number = instance + 4, batch = instance + 5;
    const uint AllInstances = 1 << 30;

    readonly (VertexFormat Format, uint Buffer, int Offset)[] kinds = new (VertexFormat, uint, int)[Mesh.Kinds + 2];
    Made made;
    uint indices = indices;
    int changes = 1;

    struct Made {
        public uint Id, Reads;                          // the second: a bit for each kind of vertex data
        public int Changes, Chunk;                      // the second: where instances come from
        public bool HasRecords, HasNumbers;
        public int Formats;
    }

    /// <summary>What stands before the numbers of instances in a batch: where their places and their light begin.</summary>
    public const int BatchBytes = 8;

    /// <summary>From now on it reads this kind from there; without a stride it has none.</summary>
    public void Read(uint kind, VertexFormat format, uint buffer = 0, int offset = 0) {
        if (format.Stride == 0 && kinds[kind].Format == format) return;         // the same number of a buffer may be another one's by now
        kinds[kind] = (format, buffer, offset);
        changes++;
    }

    public void ReadIndices(uint buffer) {
        indices = buffer;
        changes++;
    }

    /// <summary>For the next draws, with instances from a buffer, each draw from its first one on: whole records, only numbers (4 bytes), or none.</summary>
    public void Use(GlState context, GpuStream.Place place, int stride) {
        if (made.Id == 0) Make(context.Gl);
        if (made.Changes != changes) Follow(context.Gl);
        UseInstances(context.Gl, place, stride);
        context.UseVertices(made.Id);
    }

    /// <summary>One that reads the same out of another buffer, each kind from another place.</summary>
    public VertexArray From(uint buffer, int apart) {
        var other = new VertexArray(buffer);
        for (int i = 0; i < kinds.Length; i++) other.kinds[i] = (kinds[i].Format, buffer, i * apart);
        return other;
    }

    public void Delete(GlState context) {
        if (made.Id == 0) return;
        context.ForgetVertices(made.Id);
        context.Gl.DeleteVertexArray(made.Id);
        made = default;
    }

    /// <summary>Differs with the formats of what was last read, but for instances.</summary>
    public int Kind => made.Formats;

    void Make(GL gl) {
        made.Id = gl.CreateVertexArray();
        gl.VertexArrayAttribBinding(made.Id, instance, instance);
        gl.VertexArrayAttribIFormat(made.Id, instance, 1, VertexAttribIType.UnsignedInt, 48);
        for (uint i = 1; i < 4; i++) {
            gl.VertexArrayAttribFormat(made.Id, instance + i, 4, VertexAttribType.Float, false, (i - 1) * 16);
            gl.VertexArrayAttribBinding(made.Id, instance + i, instance);
        }
        gl.VertexArrayBindingDivisor(made.Id, instance, 1);
        for (uint i = number; i <= batch; i++) {
            gl.VertexArrayAttribIFormat(made.Id, i, i == number ? 1 : 2, VertexAttribIType.UnsignedInt, 0);
            gl.VertexArrayAttribBinding(made.Id, i, i);
            gl.VertexArrayBindingDivisor(made.Id, i, i == number ? 1 : AllInstances);         // the second is the same for a whole draw
        }
    }

    void Follow(GL gl) {
        (made.Changes, made.Formats) = (changes, 0);
        gl.VertexArrayElementBuffer(made.Id, indices);
        for (uint i = 0; i < kinds.Length; i++) {
            var (format, buffer, offset) = kinds[i];
            made.Formats = HashCode.Combine(made.Formats, format);
            if ((made.Reads >> (int)i & 1) != (format.Stride > 0 ? 1u : 0)) {
                made.Reads ^= 1u << (int)i;
                if (format.Stride > 0) gl.EnableVertexArrayAttrib(made.Id, i); else gl.DisableVertexArrayAttrib(made.Id, i);
            }
            if (format.Stride == 0) continue;
            if (i == Mesh.BonesLocation) gl.VertexArrayAttribIFormat(made.Id, i, 4, VertexAttribIType.UnsignedByte, 0);
            else if (i == Mesh.WeightsLocation) gl.VertexArrayAttribFormat(made.Id, i, 4, VertexAttribType.UnsignedByte, true, 0);
            else {
                var type = format.IsBytes ? VertexAttribType.UnsignedShort : VertexAttribType.Float;
                gl.VertexArrayAttribFormat(made.Id, i, format.Width, type, format.IsBytes, 0);
            }
            gl.VertexArrayAttribBinding(made.Id, i, i);
            gl.VertexArrayVertexBuffer(made.Id, i, buffer, offset, (uint)format.Stride);
        }
    }

    void UseInstances(GL gl, GpuStream.Place place, int stride) {
        // Records and numbers lie side by side, so that nothing is switched between draws of both kinds.
        Switch(gl, ref made.HasRecords, stride > 0 && (made.HasRecords || stride > 4), instance, 4);
        Switch(gl, ref made.HasNumbers, stride > 0 && (made.HasNumbers || stride == 4), number, 2);
        if (stride == 0 || made.Chunk == place.Chunk) return;
        made.Chunk = place.Chunk;
        if (made.HasRecords) gl.VertexArrayVertexBuffer(made.Id, instance, place.Buffer, 0, InstanceRecord.Bytes);
        if (!made.HasNumbers) return;
        gl.VertexArrayVertexBuffer(made.Id, number, place.Buffer, BatchBytes, 4);
        gl.VertexArrayVertexBuffer(made.Id, batch, place.Buffer, 0, 4);
    }

    void Switch(GL gl, ref bool isOn, bool on, uint first, uint count) {
        if (isOn == on) return;
        (isOn, made.Chunk) = (on, 0);
        for (uint i = first; i < first + count; i++) if (on) gl.EnableVertexArrayAttrib(made.Id, i); else gl.DisableVertexArrayAttrib(made.Id, i);
    }
}
