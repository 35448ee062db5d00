namespace Engine.Graphics;

/// <summary>What all figures with the same mesh have in common of a bone.</summary>
struct SkinBone {
    /// <summary>From mesh space to bone space.</summary>
    public Matrix4 Bind;
    /// <summary>The ball around its vertices: centre in bone space and radius, below 0 for a bone without any.</summary>
    public Vector4 Reach;
}

/// <summary>Which bones move which vertices of a mesh.</summary>
public sealed class Skin {
    SkinBone[]? bones;
    (int Mesh, int Version) bonesOf;

    /// <summary>The bones by name, each with the matrix from mesh space to its own; then four bone numbers and four weights a vertex.</summary>
    public Skin(string[] bones, Matrix4[] bindPoses, byte[] indices, float[] weights) {
        if (bones.Length != bindPoses.Length || bones.Length > 256)
            throw new ArgumentException($"{bones.Length} bones with {bindPoses.Length} matrices; up to 256 are possible");
        if (indices.Length != weights.Length || indices.Length % 4 != 0)
            throw new ArgumentException($"{indices.Length} bone numbers and {weights.Length} weights: a vertex has four of each");
        (Bones, BindPoses, Indices, Weights) = (bones, bindPoses, (byte[])indices.Clone(), new byte[weights.Length]);
        for (int i = 0; i < indices.Length; i++)
            if (indices[i] >= bones.Length && weights[i] != 0)
                throw new ArgumentException($"Vertex {i / 4} follows bone {indices[i]} of {bones.Length}");
        for (int v = 0; v < weights.Length; v += 4) Pack(weights.AsSpan(v, 4), Indices.AsSpan(v, 4), Weights.AsSpan(v, 4));
    }

    /// <summary>The names of the bones.</summary>
    public string[] Bones { get; }

    /// <summary>From mesh space to bone space.</summary>
    public Matrix4[] BindPoses { get; }

    /// <summary>Four bones a vertex, the strongest first.</summary>
    internal byte[] Indices { get; }

    /// <summary>Their weights. Those of a vertex make exactly 255: else it would be drawn towards the origin of the world.</summary>
    internal byte[] Weights { get; }

    /// <summary>All bones as they are in that mesh. The array stays in its place, for jobs.</summary>
    internal SkinBone[] BonesIn(Mesh mesh) {
        if (bones != null && bonesOf == (mesh.Id, mesh.DataVersion)) return bones;
        bonesOf = (mesh.Id, mesh.DataVersion);
        bones = GC.AllocateArray<SkinBone>(Bones.Length, pinned: true);
        for (int b = 0; b < bones.Length; b++) bones[b].Bind = BindPoses[b];
        var whole = mesh.Bounds;
        if (!mesh.IsReadable) {
            for (int b = 0; b < bones.Length; b++) bones[b].Reach = new(BindPoses[b].Point(whole.Centre), whole.Extents.Length());
            return bones;
        }
        var places = mesh.Positions;
        int count = Math.Min(places.Length, Indices.Length / 4);
        var (min, max) = (new Vector3[bones.Length], new Vector3[bones.Length]);
        min.AsSpan().Fill(new(float.MaxValue));
        max.AsSpan().Fill(new(float.MinValue));
        for (int i = 0; i < count * 4; i++) {
            int b = Indices[i];
            if (Weights[i] == 0 || b >= bones.Length) continue;
            var at = BindPoses[b].Point(places[i / 4]);
            (min[b], max[b]) = (Vector3.Min(min[b], at), Vector3.Max(max[b], at));
        }
        for (int b = 0; b < bones.Length; b++)
            bones[b].Reach = min[b].X > max[b].X ? new(0, 0, 0, -1) : new((min[b] + max[b]) / 2, Vector3.Distance(min[b], max[b]) / 2);
        return bones;
    }

    static void Pack(ReadOnlySpan<float> given, Span<byte> bones, Span<byte> packed) {
        Span<float> weights = stackalloc float[4];
        float sum = 0;
        for (int i = 0; i < 4; i++) sum += weights[i] = float.IsFinite(given[i]) ? Math.Max(0, given[i]) : 0;
        for (int i = 1; i < 4; i++)
            for (int k = i; k > 0 && weights[k] > weights[k - 1]; k--) {
                (weights[k], weights[k - 1]) = (weights[k - 1], weights[k]);
                (bones[k], bones[k - 1]) = (bones[k - 1], bones[k]);
            }
        int left = 255;
        for (int i = 3; i > 0; i--) left -= packed[i] = sum == 0 ? (byte)0 : (byte)MathF.Round(weights[i] / sum * 255);
        packed[0] = (byte)left;
    }
}
