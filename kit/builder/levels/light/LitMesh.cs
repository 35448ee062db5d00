using System.Security.Cryptography;
using Engine;
using Engine.Graphics;

namespace Builder;

/// <summary>A mesh while light is worked out: its triangles, its charts when it can have stored light, and what changes with its file.</summary>
sealed record LitMesh(Mesh Mesh, LightCharts? Charts, byte[] Key) {
    public System.Numerics.Vector3[] Places { get; } = Mesh.Positions;
    public int[] Corners { get; } = [.. Enumerable.Range(0, Mesh.PartCount).Where(p => !Mesh.IsLines(p)).SelectMany(p => Mesh.IndicesOf(p).ToArray())];

    public static LitMesh Read(Source file, ContentNode name) {
        byte[] text = file.Open(name.Text) ?? throw name.Fault($"there is no file \"{name.Text}\"");
        var mesh = MeshImporter.Read(ContentNode.Read(name.Text, text), out var charts);
        return new(mesh, charts, SHA256.HashData(text));
    }
}
