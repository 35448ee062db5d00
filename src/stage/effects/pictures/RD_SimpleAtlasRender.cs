/*
 * Draws a sprite through a mesh and a material that it makes and destroys itself. Build sets both
 * on the renderer of the object and decides whether the component is valid; until then OnUpdate
 * does nothing. After that each update copies the fields into the material, so a changed field
 * shows without a further call. Renewal clears the validity, which lets OnStart build again.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Shows one picture of an atlas on a quad of its own, as its fields say at the moment.</summary>
public sealed partial class RD_SimpleAtlasRender : Component, IRenewed {
    const float PixelsPerUnit = 64;

    static readonly ValueName alphaId = "_Alpha", colour = "_Color", scale = "_Scale", rotate = "_Rotate";
    static readonly ValueName mainTexture = "_MainTex", spriteUv = "_SpriteUV", rectUv = "_RectUV";
    static readonly ValueName sourceBlend = "_DecalSrcBlend", targetBlend = "_DecalDstBlend";
    static readonly ValueName offsetX = "_OffsetX", offsetY = "_OffsetY", flipX = "_FlipX", flipY = "_FlipY", meshOffset = "_MeshOffset";
    // From the numbers that pictures were made with to those of the shaders.
    static readonly int[] source = [0, 0, 1, 3, 6, 5, 10, 7, 8, 2, 4, 9, 5, 8], target = [0, 0, 1, 3, 6, 5, 10, 1, 8, 2, 4, 9, 5, 8];

    [Stored] public Vector2 m_kOffsetPos;
    [Stored] public Colour m_kColor = Colour.White;
    [Stored] public Vector2 m_kScale = Vector2.One;
    [Stored] public Sprite? m_kSprite;
    [Stored] public float m_kRotate;
    [Stored] public int m_iSrcBlend = -1, m_iDstBlend = -1;
    [Stored] public bool m_kFlipX, m_kFlipY;
    [Stored] public Vector2 m_vPlanValue = new(4);
    [Stored] public Shader? m_kShader;
    [Stored] public Vector2 m_kMeshOffset = new(0, 2);

    MeshRenderer? m_kMeshRender;
    Mesh? m_kMesh;
    Material? m_kMaterial;
    bool m_bIsValid;

    public bool IsValid() => m_bIsValid;

    void IRenewed.Renew() {
        // Must be cleared before the restart, as OnStart builds only while this is false.
        m_bIsValid = false;
        StartAgain();                                   // its renderer has lost the mesh
    }

    // One that stands in a scene has nobody else who builds it.
    protected override void OnStart() { if (!m_bIsValid) Build(); }

    /// <summary>Takes the renderer on its object.</summary>
    public void Build() {
        m_kMeshRender = SceneObject.Get<MeshRenderer>();
        // Without a living shader or a renderer nothing is made; Build can be called again once
        // both are there.
        m_bIsValid = m_kShader.Alive() && m_kMeshRender != null;
        if (!m_bIsValid) return;
        // A living material outlasts a rebuild and keeps the shader it was made with.
        if (!m_kMaterial.Alive()) m_kMaterial = new(m_kShader) { Name = Name };
        // The mesh is made anew each time, so the previous one has to go first or it would leak.
        m_kMesh.DestroyNow();
        m_kMesh = new() {
            Name = Name,
            Positions = [new(-2, -2, 0), new(2, -2, 0), new(2, 2, 0), new(-2, 2, 0)],
            Uv = [new(0, 0), new(1, 0), new(1, 1), new(0, 1)],
            Indices = [0, 1, 2, 2, 3, 0]
        };
        (m_kMeshRender!.Mesh, m_kMeshRender.Material) = (m_kMesh, m_kMaterial);
    }

    protected override void OnUpdate() {
        if (!m_bIsValid || !m_kMeshRender.Alive() || !m_kMaterial.Alive()) return;
        // Puts the own material back if the renderer was given another, since the values below go
        // only into this one.
        if (m_kMeshRender.Material != m_kMaterial) m_kMeshRender.Material = m_kMaterial;
        // Sizes of 0 or less become 2, which also keeps ShowSprite from dividing by zero.
        var plane = new Vector2(m_vPlanValue.X > 0 ? m_vPlanValue.X : 2, m_vPlanValue.Y > 0 ? m_vPlanValue.Y : 2);
        var values = m_kMaterial;
        values.SetColour(colour, m_kColor);
        values.SetVector(scale, new(m_kScale, 0, 0));
        values.SetFloat(rotate, m_kRotate);
        values.SetInt(sourceBlend, GetOpenGlBlendFromDirectXSrc(m_iSrcBlend));
        values.SetInt(targetBlend, GetOpenGlBlendFromDirectXDest(m_iDstBlend));
        values.SetFloat(offsetX, m_kOffsetPos.X);
        values.SetFloat(offsetY, m_kOffsetPos.Y);
        values.SetFloat(flipX, m_kFlipX ? 1 : 0);
        values.SetFloat(flipY, m_kFlipY ? 1 : 0);
        values.SetVector(meshOffset, new(m_kMeshOffset, plane.X, plane.Y));
        // Without a living sprite the alpha sent is 0, while the texture and rectangles sent last
        // stay in the material.
        values.SetFloat(alphaId, m_kSprite.Alive() ? m_kColor.A : 0);
        if (m_kSprite.Alive()) ShowSprite(m_kSprite, plane);
    }

    void ShowSprite(Sprite sprite, Vector2 plane) {
        if (sprite.Texture is not { } texture) return;
        var (area, size) = (sprite.Area, new Vector2(texture.Width, texture.Height));
        m_kMaterial!.SetTexture(mainTexture, texture);
        // Left, lower, right and upper edge as shares of the texture: an area at (64, 0) of 64 by
        // 128 in a 256 by 256 texture gives (0.25, 0, 0.5, 0.5).
        m_kMaterial.SetVector(spriteUv, new(area.X / size.X, area.Y / size.Y, (area.X + area.Width) / size.X, (area.Y + area.Height) / size.Y));
        // Share of the plane that the sprite fills: 128 pixels are 2 units, on a plane of 4 that
        // is 0.5.
        m_kMaterial.SetVector(rectUv, new(area.Width / PixelsPerUnit / plane.X, area.Height / PixelsPerUnit / plane.Y, 0, 0));
    }

    protected override void OnDestroyed() {
        m_kMesh.DestroyNow();
        m_kMaterial.DestroyNow();
    }

    /// <summary>
    /// As uint a negative number becomes huge, so one comparison catches both ends; the default -1
    /// thus gives 10. The two tables differ only at 7, which gives 7 here and 1 for the target.
    /// </summary>
    public static int GetOpenGlBlendFromDirectXSrc(int blend) => (uint)blend < (uint)source.Length ? source[blend] : 10;

    public static int GetOpenGlBlendFromDirectXDest(int blend) => (uint)blend < (uint)target.Length ? target[blend] : 10;
}
