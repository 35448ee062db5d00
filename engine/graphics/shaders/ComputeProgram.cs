namespace Engine.Graphics;

/// <summary>Kernels that calculate on the GPU, with the values that they read.</summary>
public sealed class ComputeProgram : ShaderValues {
    internal ComputeProgram(ProgramSet programs) => Programs = programs;

    /// <summary>The number of a kernel, or -1.</summary>
    public int FindKernel(string name) => File.Kernels.FindIndex(k => k.Name == name);

    /// <summary>Threads of a group along an axis, 0 to 2.</summary>
    public int GroupSize(int kernel, int axis) {
        var k = File.Kernels[kernel];
        return axis switch { 0 => k.X, 1 => k.Y, 2 => k.Z, _ => throw new ArgumentOutOfRangeException(nameof(axis)) };
    }

    /// <summary>The same kernels with values of their own.</summary>
    public ComputeProgram Copy() {
        var copy = new ComputeProgram(Programs) { Name = Name + "(Clone)" };
        copy.CopyFrom(this);
        return copy;
    }

    /// <inheritdoc/>
    public override bool Has(ValueName name) => base.Has(name) || File.Find(name) != null;

    internal ProgramSet Programs { get; }
    internal ShaderFile File => Programs.File;
    private protected override ShaderValue? Known(int id) => File.Find(id);
}
