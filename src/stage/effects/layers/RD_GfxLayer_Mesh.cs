/*
 * Builds a flat patch or an open cylinder as a mesh and writes a tint and a texture vector into
 * the values of its renderers. Init runs once: it settles which renderers to drive, builds the
 * mesh and turns their shadows off. Play then samples the gradient and curves at m_fPhase and
 * hands the results to _setMaterailParameter, which writes them. Deactive writes a neutral look
 * through the same method.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Stage;

/// <summary>A flat patch or an open cylinder, whose colour and texture can change over its window.</summary>
public sealed partial class RD_GfxLayer_Mesh : RD_GfxLayerBase {
    /// <summary>
    /// Two separate sets: the first two are values of m_iMeshType, the other three of
    /// m_iTextureAnimType, so the shared value 1 means different things.
    /// </summary>
    const int Patch = 0, Cylinder = 1, Scrolls = 1, SheetByCurve = 2, SheetByCode = 3;

    /// <summary>
    /// Despite its name, uvSpeed carries either speed and repeats, or the offset and size of a
    /// sheet picture.
    /// </summary>
    static readonly ValueName diffuse = "_DiffuseColor", uvSpeed = "_UVSpeed";

    /// <summary>0 a patch, 1 a cylinder, 2 the mesh that the renderer has.</summary>
    [Stored] public int m_iMeshType;
    /// <summary>Of a patch width and length; of a cylinder the radius above and below, height, and how many sides.</summary>
    [Stored] public float[] m_afProgramMeshParameter = [1, 1, 1, 12];
    [Stored] public bool m_bUseDiffuseColorGradient;
    [Stored] public Gradient? m_kDiffuseColorGradient;
    /// <summary>
    /// Affects Moving only; the two sheet modes ignore it and the repeat counts.
    /// </summary>
    [Stored] public bool m_bRepeateTexture;
    [Stored] public int m_iTextureRepeateX = 1, m_iTextureRepeateY = 1;
    /// <summary>0 nothing, 1 the texture moves, 2 pictures of a sheet by the curve, 3 by <see cref="SetCustomSheetFrameIndex"/>.</summary>
    [Stored] public int m_iTextureAnimType;
    [Stored] public bool m_bUVUniformSpeed;
    /// <summary>
    /// The sheet curve gives a picture number, cut to a whole number, not a speed.
    /// </summary>
    [Stored] public Curve? m_kUVSpeedAnimCurve_SpeedX, m_kUVSpeedAnimCurve_SpeedY, m_kSheetFramAnimCurve_FrameSpeed;
    /// <summary>Columns and rows.</summary>
    [Stored] public Vector2Int m_aiSheetCountConfig = new(1, 1);
    [Stored] public MeshRenderer[] m_kMeshRendererArray = [];

    /// <summary>
    /// Made and owned here: CreateProgramMesh clears and refills the same object, and OnDestroyed
    /// destroys it.
    /// </summary>
    [Kept("it is made anew in place")] Mesh? m_kProgramMesh;
    int m_iCustomSheetFrameIndex;
    bool m_bIsInited;

    public override partial void Renew();

    public override void Init() {
        if (m_bIsInited) return;
        m_bIsInited = true;
        base.Init();
        if (m_kMeshRendererArray.Length == 0 && SceneObject.Get<MeshRenderer>() is { } own) m_kMeshRendererArray = [own];
        CreateProgramMesh();
        foreach (var renderer in m_kMeshRendererArray) {
            if (!renderer.Alive()) continue;
            (renderer.Shadows, renderer.TakesShadows) = (ShadowMode.Off, false);
        }
    }

    /// <summary>
    /// Refills the mesh from the present parameters and gives it to the renderer on its own object
    /// only, not to the others in m_kMeshRendererArray. Any type but 0 and 1 leaves the renderer's
    /// mesh alone.
    /// </summary>
    public void CreateProgramMesh() {
        if (m_iMeshType is not (Patch or Cylinder)) return;
        m_kProgramMesh ??= new() { Name = "Effect" };
        m_kProgramMesh.Clear();
        if (m_iMeshType == Patch) BuildPatch(m_kProgramMesh); else BuildCylinder(m_kProgramMesh);
        if (SceneObject.Get<MeshRenderer>() is { } renderer) renderer.Mesh = m_kProgramMesh;
    }

    public void SetCustomSheetFrameIndex(int index) => m_iCustomSheetFrameIndex = index;

    public int GetCustomSheetFrameIndex() => m_iCustomSheetFrameIndex;

    public override bool GetNeedUpdate() => true;

    public override bool Play(float fDeltaTime, bool bAnimationEnd) {
        base.Play(fDeltaTime, bAnimationEnd);
        _udpatePlayTime(fDeltaTime);
        // With no gradient, repeat or animation in use nothing is written, so values already on
        // the renderers stay.
        if (m_bUseDiffuseColorGradient || m_bRepeateTexture || m_iTextureAnimType != 0) _setMaterailParameter(DiffuseColour(), TextureAnimation());
        return false;
    }

    /// <summary>
    /// Writes white and no movement even if Play wrote nothing; the repeat counts still apply.
    /// </summary>
    public override void Deactive() {
        base.Deactive();
        _setMaterailParameter(Colour.White, Moving(0, 0));
    }

    public override void ChangeColor(Colour color) {
        foreach (var renderer in m_kMeshRendererArray) if (renderer.Alive()) renderer.Values.SetColour(m_Color, color);
    }


    protected override void OnDestroyed() {
        base.OnDestroyed();
        m_kProgramMesh.DestroyNow();
    }

    // ---- its look over time ----

    void _setMaterailParameter(Colour colour, Vector4 uv) {
        foreach (var renderer in m_kMeshRendererArray) {
            if (!renderer.Alive()) continue;
            renderer.Values.SetColour(diffuse, colour);
            renderer.Values.SetVector(uvSpeed, uv);
        }
    }

    Colour DiffuseColour() => m_bUseDiffuseColorGradient && m_kDiffuseColorGradient != null ? m_kDiffuseColorGradient.At(m_fPhase) : Colour.White;

    Vector4 TextureAnimation() {
        if (m_iTextureAnimType == SheetByCode) return SheetRect(m_iCustomSheetFrameIndex);
        if (m_iTextureAnimType == SheetByCurve) return SheetRect((int)(m_kSheetFramAnimCurve_FrameSpeed?.At(m_fPhase) ?? 0));
        if (m_iTextureAnimType != Scrolls) return Moving(0, 0);
        float x = m_kUVSpeedAnimCurve_SpeedX?.At(m_fPhase) ?? 0;
        // A missing Y curve falls back on the X speed, so one curve alone moves the texture
        // diagonally.
        return Moving(x, m_bUVUniformSpeed ? x : m_kUVSpeedAnimCurve_SpeedY?.At(m_fPhase) ?? x);
    }

    // Textures a second, and how often it is repeated.
    Vector4 Moving(float x, float y) => m_bRepeateTexture ? new(x, y, m_iTextureRepeateX, m_iTextureRepeateY) : new(x, y, 1, 1);

    /// <summary>Where a picture of the sheet begins, and how large it is.</summary>
    internal Vector4 SheetRect(int frame) {
        // Counts below 1 become 1, which keeps the divisions below from dividing by zero.
        int columns = Math.Max(1, m_aiSheetCountConfig.X), rows = Math.Max(1, m_aiSheetCountConfig.Y);
        // Numbers past the end start over. With 4 columns and 2 rows, frame 14 becomes 6: column
        // 2, row 1, giving offset (0.5, 0.5) and size (0.25, 0.5).
        frame %= columns * rows;
        return new((float)(frame % columns) / columns, (float)(frame / columns % rows) / rows, 1f / columns, 1f / rows);
    }

    // ---- its shape ----

    float Parameter(int index) => index < m_afProgramMeshParameter.Length ? m_afProgramMeshParameter[index] : 0;

    void BuildPatch(Mesh mesh) {
        // Half sizes, so the patch is centred on the origin, level at height 0.
        float w = Parameter(0) / 2, l = Parameter(1) / 2;
        mesh.Positions = [new(-w, 0, l), new(-w, 0, -l), new(w, 0, l), new(w, 0, -l)];
        mesh.Uv = [new(0, 1), new(0, 0), new(1, 1), new(1, 0)];
        mesh.Colours = [Colour.White, Colour.White, Colour.White, Colour.White];
        mesh.Indices = [0, 2, 1, 1, 2, 3];
    }

    void BuildCylinder(Mesh mesh) {
        // A short array is lengthened with zeros, so that index 3 can be read and written below.
        if (m_afProgramMeshParameter.Length < 4) Array.Resize(ref m_afProgramMeshParameter, 4);
        // The clamped number is stored back, and its fraction is cut only for sides. There is one
        // more pair of points than sides, because the seam needs both u = 0 and u = 1: 12 sides
        // make 26 points.
        int sides = (int)(m_afProgramMeshParameter[3] = Math.Clamp(m_afProgramMeshParameter[3], 3, 1000)), count = 2 * sides + 2;
        var positions = new Vector3[count];
        var uv = new Vector2[count];
        var colours = new Colour[count];
        Array.Fill(colours, Colour.White);
        for (int k = 0; k <= sides; k++) {
            var (sin, cos) = MathF.SinCos(MathF.Tau * k / sides);
            // Even points form the upper ring and odd ones the lower, at height 0; the indices
            // below rely on this alternation.
            positions[2 * k] = new(Parameter(0) * cos, Parameter(2), Parameter(0) * sin);
            positions[2 * k + 1] = new(Parameter(1) * cos, 0, Parameter(1) * sin);
            (uv[2 * k], uv[2 * k + 1]) = (new((float)k / sides, 0), new((float)k / sides, 1));
        }
        (mesh.Positions, mesh.Uv, mesh.Colours) = (positions, uv, colours);
        // Each neighbouring three points make a triangle, two to a side. With 12 sides the last is
        // 23, 24, 25, the end of the array.
        mesh.Indices = [.. Enumerable.Range(0, 2 * sides).SelectMany(static j => new[] { j, j + 1, j + 2 })];
    }
}
