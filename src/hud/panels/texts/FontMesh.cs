/*
 * Rebuilds the mesh of a line of text on each update, from a plate, four shadow copies and the
 * letters. RefreshText empties the mesh and the lists, lets RebuildMesh fill them, and hands mesh,
 * material and textures to the renderer beside it. Everything shares one mesh, so the order in
 * which quads are added decides what covers what. Measure and AddLetters walk the letters with the
 * same advances and must stay in step, or the plate no longer fits the text.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using Client.Hud;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using HUD.Font;

namespace HUDUber;

/// <summary>
/// One line of text in the world, with a plate behind it and a shadow round its letters.
/// Its material shows letters by the first two numbers of a place, the plate by the last two.
/// </summary>
public sealed partial class FontMesh : Component {
    const float Border = 5;

    [Stored] public BaseFont? m_kFont;
    [Stored] public string? m_kStrText;
    [Stored] public int m_iFontSize;
    [Stored] public FontStyle m_eFontStyle;
    [Stored] public Vector2 m_kEffectDistance;
    [Stored] public Colour m_kEffectColor = Colour.Black, m_kFontColor = Colour.White, m_kSpriteColor = Colour.White;
    /// <summary>The plate.</summary>
    [Stored] public Sprite? m_kTestSprite;
    [Stored] public Material? m_UberMaterial;

    /// <summary>
    /// The lists are kept between updates to reuse their memory. Entry i of the first three
    /// describes the same vertex, so they must grow together, as AddQuad sees to.
    /// </summary>
    readonly List<Vector3> m_kVertexList = [];
    readonly List<Vector4> m_kUV1List = [];
    readonly List<Colour> m_kVertexColorList = [];
    readonly List<int> m_kTriangleList = [];

    public Mesh? m_kMesh { get; private set; }
    /// <summary>Round the letters.</summary>
    public Bounds m_kTextBounds { get; private set; }

    protected override void OnUpdate() => RefreshText();

    /// <summary>
    /// The mesh is made here and belongs to this component, so it goes with it.
    /// </summary>
    protected override void OnDestroyed() => m_kMesh.Destroy();

    /// <summary>Makes the mesh anew. Without a text it is empty.</summary>
    public void RefreshText() {
        // Without a font or with a null text the last mesh stays as it was; an empty string goes
        // on and clears it.
        if (!m_kFont.Alive() || m_kStrText == null) return;
        m_kMesh ??= new() { Name = "Text" };
        m_kMesh.Clear();
        m_kVertexList.Clear();
        m_kUV1List.Clear();
        m_kVertexColorList.Clear();
        m_kTriangleList.Clear();
        // Measure needs at least one letter, otherwise its extreme starting values would become
        // the bounds.
        if (m_kStrText.Length > 0) RebuildMesh(m_kFont);
        if (SceneObject.Get<MeshRenderer>() is not { } renderer) return;
        (renderer.Material, renderer.Mesh) = (m_UberMaterial, m_kMesh);
        m_UberMaterial?.SetTexture("_SpriteTex", m_kTestSprite?.Texture);
        m_UberMaterial?.SetTexture("_MainTex", m_kFont.GetTexture());
    }

    // The plate lies below the shadow, and that below the letters.
    void RebuildMesh(BaseFont font) {
        // Comes first, since the measuring and the quads read each letter's size and texture place
        // from the font.
        font.RequestCharactersInTexture(m_kStrText!, m_iFontSize, m_eFontStyle);
        var (min, max) = Measure(font);
        // Middle and half size: corners (0, -2) and (40, 18) give (20, 8) and (20, 10). The plate
        // then reaches from (-5, -7) to (45, 23).
        m_kTextBounds = new((min + max) / 2, (max - min) / 2);
        AddQuad(min - new Vector3(Border, Border, 0), max + new Vector3(Border, Border, 0),
            new(0, 0, 0, 1), new(0, 0, 1, 1), new(0, 0, 1, 0), default, m_kSpriteColor);
        var (x, y) = (m_kEffectDistance.X, m_kEffectDistance.Y);
        // The shadow is the text drawn at four diagonal offsets: a distance of (2, 1) gives (2,
        // -1), (-2, -1), (2, 1) and (-2, 1).
        AddLetters(font, new(x, -y, 0), m_kEffectColor);
        AddLetters(font, new(-x, -y, 0), m_kEffectColor);
        AddLetters(font, new(x, y, 0), m_kEffectColor);
        AddLetters(font, new(-x, y, 0), m_kEffectColor);
        AddLetters(font, default, m_kFontColor);
        // Two triangles for each quad, the second quad giving 4, 5, 6 and 4, 6, 7. Three letters
        // make 1 + 5 * 3 = 16 quads, so 64 vertices and 96 indices.
        for (int v = 0; v < m_kVertexList.Count; v += 4) Add(m_kTriangleList, [v, v + 1, v + 2, v, v + 2, v + 3]);
        m_kMesh!.Set<Vector3>(VertexData.Position, CollectionsMarshal.AsSpan(m_kVertexList));
        m_kMesh.Set<Vector4>(VertexData.Uv0, CollectionsMarshal.AsSpan(m_kUV1List));
        m_kMesh.Set<Colour>(VertexData.Colour, CollectionsMarshal.AsSpan(m_kVertexColorList));
        m_kMesh.SetIndices(CollectionsMarshal.AsSpan(m_kTriangleList));
    }

    (Vector3 Min, Vector3 Max) Measure(BaseFont font) {
        var (min, max, pen) = (new Vector3(float.MaxValue, float.MaxValue, 0), new Vector3(float.MinValue, float.MinValue, 0), 0f);
        for (int i = 0; i < m_kStrText!.Length; i++) {
            // The font also gets the letter before, or '\0' for the first one. AddLetters must ask
            // in the same way to get the same advances.
            font.GetCharacterInfo(m_kStrText[i], out var letter, m_iFontSize, m_eFontStyle, i > 0 ? m_kStrText[i - 1] : '\0');
            min = Vector3.Min(min, new(pen + letter.minX, letter.minY, 0));
            max = Vector3.Max(max, new(pen + letter.maxX, letter.maxY, 0));
            pen += letter.advance;
        }
        return (min, max);
    }

    void AddLetters(BaseFont font, Vector3 at, Colour colour) {
        for (int i = 0; i < m_kStrText!.Length; i++) {
            font.GetCharacterInfo(m_kStrText[i], out var letter, m_iFontSize, m_eFontStyle, i > 0 ? m_kStrText[i - 1] : '\0');
            AddQuad(at + new Vector3(letter.minX, letter.minY, 0), at + new Vector3(letter.maxX, letter.maxY, 0),
                new(letter.uvTopLeft, 0, 0), new(letter.uvTopRight, 0, 0), new(letter.uvBottomRight, 0, 0), new(letter.uvBottomLeft, 0, 0), colour);
            at.X += letter.advance;
        }
    }

    /// <summary>
    /// Corners run top left, top right, bottom right, bottom left, and the texture places must come
    /// in that order too.
    /// </summary>
    void AddQuad(Vector3 min, Vector3 max, Vector4 topLeft, Vector4 topRight, Vector4 bottomRight, Vector4 bottomLeft, Colour colour) {
        Add(m_kVertexList, [new(min.X, max.Y, 0), max, new(max.X, min.Y, 0), min]);
        Add(m_kUV1List, [topLeft, topRight, bottomRight, bottomLeft]);
        Add(m_kVertexColorList, [colour, colour, colour, colour]);
    }

    // As a span, for which nothing is allocated; the list's own method would take an array.
    static void Add<T>(List<T> to, ReadOnlySpan<T> more) => to.AddRange(more);
}
