namespace Engine.Graphics;

/// <summary>Which bones move which vertices of a mesh.</summary>
public sealed class Skin {
    Vector4[]? reaches;
    (int Mesh, int Version) reachesOf;

    /// <summary>The bones by name, each with the matrix from mesh space to its own; then four bone numbers and four weights a vertex.</summary>
    public Skin(string[] bones, Matrix4[] bindPoses, byte[] indices, float[] weights) {
        if (bones.Length != bindPoses.Length || bones.Length > 256) throw new ArgumentException($"{bones.Length} bones with {bindPoses.Length} matrices; up to 256 are possible");
        if (indices.Length != weights.Length || indices.Length % 4 != 0) throw new ArgumentException($"{indices.Length} bone numbers and {weights.Length} weights: a vertex has four of each");
        (Bones, BindPoses, Indices, Weights) = (bones, bindPoses, (byte[])indices.Clone(), new byte[weights.Length]);
        for (int i = 0; i < indices.Length; i++) if (indices[i] >= bones.Length && weights[i] != 0) throw new ArgumentException($"Vertex {i / 4} follows bone {indices[i]} of {bones.Length}");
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

    /// <summary>For each bone the ball around its vertices: centre in bone space and radius, below 0 for a bone without any.</summary>
    internal Vector4[] ReachesIn(Mesh mesh) {
        if (reaches != null && reachesOf == (mesh.Id, mesh.DataVersion)) return reaches;
        reachesOf = (mesh.Id, mesh.DataVersion);
        reaches = new Vector4[Bones.Length];
        var whole = mesh.Bounds;
        if (!mesh.IsReadable) {
            for (int b = 0; b < reaches.Length; b++) reaches[b] = new(BindPoses[b].Point(whole.Centre), whole.Extents.Length());
            return reaches;
        }
        var places = mesh.Positions;
        int count = Math.Min(places.Length, Indices.Length / 4);
        var (min, max) = (new Vector3[reaches.Length], new Vector3[reaches.Length]);
        min.AsSpan().Fill(new(float.MaxValue));
        max.AsSpan().Fill(new(float.MinValue));
        for (int i = 0; i < count * 4; i++) {
            int b = Indices[i];
            if (Weights[i] == 0 || b >= reaches.Length) continue;
            var at = BindPoses[b].Point(places[i / 4]);
            (min[b], max[b]) = (Vector3.Min(min[b], at), Vector3.Max(max[b], at));
        }
        for (int b = 0; b < reaches.Length; b++) reaches[b] = min[b].X > max[b].X ? new(0, 0, 0, -1) : new((min[b] + max[b]) / 2, Vector3.Distance(min[b], max[b]) / 2);
        return reaches;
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
