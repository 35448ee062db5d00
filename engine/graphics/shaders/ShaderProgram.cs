using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>A program on the GPU, with the numbers that were last given to it.</summary>
internal sealed unsafe class ShaderProgram(uint id, bool readsLight, Func<List<(ShaderType, string)>> write) {
    /// <summary>0 while it rests.</summary>
    public uint Id { get; private set; } = id;
    /// <summary>Its own for good, unlike the ids of OpenGL.</summary>
    public readonly int Number = ++lastNumber;
    static int lastNumber;
    /// <summary>In which it was last drawn with.</summary>
    public int LastFrame;
    /// <summary>It is among those that the driver has drawn with and keeps.</summary>
    public bool IsAwake;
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

    /// <summary>Lets the driver forget it, until somebody draws with it again.</summary>
    public void Rest(GlContext context) {
        context.ForgetProgram(Id);
        context.Gl.DeleteProgram(Id);
        (Id, clip, addresses) = (0, default, -1);
    }

    /// <summary>Makes it again after a rest, out of its file.</summary>
    public void Wake(GlContext context) {
        if (Id == 0) Id = new ProgramDraft(context, write, beside: false).Finish(out _, out _)?.Id ?? 0;
    }

    public void Delete(GlContext context) {
        Shorter?.Delete(context);
        context.Awake.Remove(this);
        if (Id != 0) Rest(context);
    }
}
