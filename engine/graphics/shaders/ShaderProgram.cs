using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>A program on the GPU, with the numbers that were last given to it.</summary>
internal sealed unsafe class ShaderProgram(uint id, bool readsLight) {
    public readonly uint Id = id;
    /// <summary>It wants sun, fog or lamps of a view.</summary>
    public readonly bool ReadsLight = readsLight;
    /// <summary>It was said that it was drawn without any.</summary>
    public bool IsToldDark;
    Vector4 clip;
    long addresses = -1;

    /// <summary>Others that may take its place; none with a graphics card.</summary>
    public ShorterPrograms? Shorter;

    public void SetClip(GL gl, Rect area) {
        var next = new Vector4(area.X, area.Y, area.XMax, area.YMax);
        if (clip == next) return;
        clip = next;
        gl.ProgramUniform4(Id, GlslWriter.ClipPlace, clip.X, clip.Y, clip.Z, clip.W);
    }

    /// <summary>Where the arrays of the instance values begin; the stamp differs whenever the addresses may.</summary>
    public void SetAddresses(GL gl, ShaderFile file, InstanceData data) {
        if (addresses == data.Stamp) return;
        addresses = data.Stamp;
        Span<uint> all = stackalloc uint[file.InstanceCount];
        int i = 0;
        foreach (var v in file.Values) if (v.Use == ValueUse.Instance) all[i++] = data.AddressOf(v);
        fixed (uint* from = all) gl.ProgramUniform1(Id, GlslWriter.AddressPlace, (uint)all.Length, from);
    }

    public void Delete(GlContext context) {
        Shorter?.Delete(context);
        context.ForgetProgram(Id);
        context.Gl.DeleteProgram(Id);
    }
}
