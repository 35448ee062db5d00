namespace Engine.Motion;

/// <summary>Which bones move which vertices of a mesh.</summary>
public sealed class Skin {
    /// <summary>The bones by name, each with the matrix from mesh space to its own; then four bone numbers and four weights a vertex.</summary>
    public Skin(string[] bones, Matrix4[] bindPoses, byte[] indices, float[] weights) {
        if (bones.Length != bindPoses.Length || bones.Length > 256) throw new ArgumentException($"{bones.Length} bones with {bindPoses.Length} matrices; up to 256 are possible");
        if (indices.Length != weights.Length || indices.Length % 4 != 0) throw new ArgumentException($"{indices.Length} bone numbers and {weights.Length} weights: a vertex has four of each");
        (Bones, BindPoses, Indices, Weights) = (bones, bindPoses, indices, weights);
    }

    /// <summary>The names of the bones.</summary>
    public string[] Bones { get; }

    /// <summary>From mesh space to bone space.</summary>
    public Matrix4[] BindPoses { get; }

    internal byte[] Indices { get; }
    internal float[] Weights { get; }
}
