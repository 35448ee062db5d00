using System.Runtime.InteropServices;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace Engine.Motion;

/// <summary>Another material for the parts with one texture.</summary>
[Stored] public sealed partial class PuppetMaterial {
    /// <summary>That of the parts.</summary>
    public Texture? Texture;
    /// <summary>What they are drawn with.</summary>
    public Material? Material;
}

/// <summary>
/// Stands beside a puppet graphic: draws the figure into a texture, and shows that on a quad. So a half transparent figure hides its own joints.
/// </summary>
public sealed partial class PuppetDisplay : Component {
    const int MostPixels = 2048;

    // The colours in the texture are multiplied by their alpha already.
    const string quadShader = """
        #shader UI/Puppet
        #queue 3000
        #cull off
        #depth less-equal off
        #blend one 1-source-alpha
        uniform sampler2D _MainTex = white;
        varying vec4 tint;
        varying vec2 uv;
        #pass Forward
        #vertex
        void main() { tint = vertexColour; uv = vertexUv0.xy; gl_Position = toClip(toWorld(vertexPosition)); }
        #fragment
        void main() { pixel = texture(_MainTex, uv) * vec4(tint.rgb, 1) * tint.a; }
        """;

    static readonly ValueName mainTexture = "_MainTex";

    readonly UIMesh figure = new();
    readonly ShaderValues values = new();
    Mesh? mesh;
    RenderTexture? picture;
    Material? ownQuad;
    Vector3[] positions = [];
    Colour32[] colours = [];
    Vector4[] uv0 = [], uv1 = [];

    /// <summary>Multiplies the whole figure.</summary>
    [Stored] public Colour Colour { get; set { field = value; Mark(); } } = Colour.White;
    /// <summary>For the quad. Its texture has colours that are multiplied by their alpha.</summary>
    [Stored] public Material? QuadMaterial { get; set { field = value; Mark(); } }
    /// <summary>Numbers of passes of the parts' shader, drawn in this order.</summary>
    [Stored] public List<int> Passes { get; set { field = value ?? [0]; Mark(); } } = [0];
    /// <summary>Materials for parts with certain textures; the others have that of the graphic.</summary>
    [Stored] public List<PuppetMaterial> Materials { get; set { field = value ?? []; Mark(); } } = [];

    /// <summary>False when there is nothing to draw with.</summary>
    internal bool Show(PuppetGraphic graphic, UIMesh onto) {
        if (GlContext.Current == null) return false;
        figure.Clear();
        (figure.Area, figure.Colourfulness, figure.Exposure) = (onto.Area, onto.Colourfulness, onto.Exposure);
        graphic.FillParts(figure, Colour.White);
        figure.Finish();
        var (min, size) = (figure.Min, figure.Max - figure.Min);
        if (figure.Triangles.Count == 0 || size.X <= 0 || size.Y <= 0) return true;

        float scale = Math.Clamp(graphic.Canvas?.Scale ?? 1, 0.1f, 8);
        int width = Math.Clamp((int)MathF.Ceiling(size.X * scale), 1, MostPixels), height = Math.Clamp((int)MathF.Ceiling(size.Y * scale), 1, MostPixels);
        if (!picture.Alive() || width > picture.Width || height > picture.Height || width * 3 < picture.Width) {
            picture.DestroyNow();                       // with room, so that it does not change in every frame
            picture = new(Math.Min(MostPixels, width * 5 / 4), Math.Min(MostPixels, height * 5 / 4)) { Name = "Puppet" };
        }
        DrawFigure(graphic, min, size, width, height);
        ownQuad ??= new(new Shader("puppet.glsl", quadShader)) { Name = "Puppet quad" };
        onto.Use(picture, QuadMaterial.Alive() ? QuadMaterial : ownQuad);
        onto.AddQuad(new(min.X, min.Y, size.X, size.Y), Colour * graphic.Colour, new(0, 0, (float)width / picture.Width, (float)height / picture.Height));
        return true;
    }

    void DrawFigure(PuppetGraphic graphic, Vector3 min, Vector3 size, int width, int height) {
        FillMesh();
        using var list = CommandList.Take("Puppet");
        list.SetTarget(picture);
        list.ClearTarget(default(Colour));
        list.SetViewport(0, 0, width, height);
        list.SetCamera(Matrix4.Identity, Matrix4.Orthographic(min.X, min.X + size.X, min.Y, min.Y + size.Y, -1, 1));
        for (int p = 0; p < figure.Parts.Count; p++) {
            var part = figure.Parts[p];
            if (part.Texture == null || part.EndIndex == part.FirstIndex) continue;
            var material = graphic.DrawnMaterial;
            foreach (var other in Materials) if (other.Texture == part.Texture && other.Material.Alive()) material = other.Material;
            values.SetTexture(mainTexture, part.Texture);
            foreach (int pass in Passes) if ((uint)pass < (uint)material.Shader.PassCount) list.Draw(mesh!, Matrix4.Identity, material, p, pass, values);
        }
        list.Run();
    }

    void FillMesh() {
        mesh ??= new() { Name = "Puppet" };
        var vertices = CollectionsMarshal.AsSpan(figure.Vertices);
        if (positions.Length < vertices.Length) {
            positions = new Vector3[vertices.Length];
            colours = new Colour32[vertices.Length];
            uv0 = new Vector4[vertices.Length];
            uv1 = new Vector4[vertices.Length];
        }
        for (int i = 0; i < vertices.Length; i++) {
            positions[i] = vertices[i].Position;
            colours[i] = vertices[i].Colour;
            uv0[i] = vertices[i].UV0;
            uv1[i] = vertices[i].UV1;
        }
        mesh.Set<Vector3>(VertexData.Position, positions.AsSpan(0, vertices.Length));
        mesh.Set<Colour32>(VertexData.Colour, colours.AsSpan(0, vertices.Length));
        mesh.Set<Vector4>(VertexData.Uv0, uv0.AsSpan(0, vertices.Length));
        mesh.Set<Vector4>(VertexData.Uv1, uv1.AsSpan(0, vertices.Length));
        var triangles = CollectionsMarshal.AsSpan(figure.Triangles);
        mesh.PartCount = figure.Parts.Count;
        for (int p = 0; p < figure.Parts.Count; p++) mesh.SetIndices(triangles[figure.Parts[p].FirstIndex..figure.Parts[p].EndIndex], p);
    }

    void Mark() { if (EnabledInTree) SceneObject.Get<PuppetGraphic>()?.MarkGeometry(); }

    /// <inheritdoc/>
    protected override void OnEnabled() => Mark();

    /// <inheritdoc/>
    protected override void OnDisabled() => SceneObject.Get<PuppetGraphic>()?.MarkGeometry();

    /// <inheritdoc/>
    protected override void OnDestroyed() {
        mesh.DestroyNow();
        picture.DestroyNow();
        ownQuad.DestroyNow();
    }
}
