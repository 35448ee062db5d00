using System.Security.Cryptography;
using Engine;
using Engine.Graphics;

namespace Builder;

/// <summary>
/// A mesh while light is worked out: its triangles, and its charts when it can have stored light. It is only made when somebody asks for them.
/// </summary>
sealed class LitMesh {
    readonly Lazy<(Mesh Mesh, LightCharts? Charts)> made;
    readonly Lazy<int[]> corners;
    readonly Lazy<System.Numerics.Vector3[]> places;

    /// <summary>Changes with its file.</summary>
    public byte[] Key { get; }

    public Mesh Mesh => made.Value.Mesh;
    public LightCharts? Charts => made.Value.Charts;
    public System.Numerics.Vector3[] Places => places.Value;
    public int[] Corners => corners.Value;

    public LitMesh(Source file, ContentNode name) {
        byte[] text = file.Open(name.Text) ?? throw name.Fault($"there is no file \"{name.Text}\"");
        Key = SHA256.HashData(text);
        made = new(() => (MeshImporter.Read(ContentNode.Read(name.Text, text), out var charts), charts));
        places = new(() => Mesh.Positions);
        corners = new(() => [.. Enumerable.Range(0, Mesh.PartCount).Where(p => !Mesh.IsLines(p)).SelectMany(p => Mesh.IndicesOf(p).ToArray())]);
    }

    public void Close() { if (made.IsValueCreated) Mesh.DestroyNow(); }
}
