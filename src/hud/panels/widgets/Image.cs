/*
 * Turns a sprite into the textured quads of one draw record. BuildNew and SetImage go the same
 * way: WriteImageToDynamic finds the place in the atlas, MainSprite.Init derives the grid from
 * that place, and Shape fits it to the size. The record is only borrowed: PrepareDrawData takes
 * one while NeedDraw holds, and without one all changes wait in the fields until a record is
 * filled from them. In a layout pass RebuildSize can take over the size of the first child, and
 * UpdateNodePos then sets the drawing corner.
 */
using System.Numerics;
using Client.Hud;
using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace HUDUber;

/// <summary>A picture of a panel, or the plate behind its first child. It can be tapped.</summary>
public sealed partial class Image : Graphic {
    [Stored, Kept("that of the template is copied into it")] public MeshUISprite MainSprite { get; private set; } = new();
    [Stored] public Colour m_kColor = Colour.White;
    /// <summary>It is as large as its first child, with the padding around it.</summary>
    [Stored] public bool m_bUseChildSize;
    /// <summary>Makes the picture larger.</summary>
    [Stored] public int m_iVerticalPadding, m_iHorizontalPadding;
    /// <summary>The padding takes no room.</summary>
    [Stored] public bool m_bIgnorePadding;
    [Stored] public bool m_bClickable;

    /// <summary>The layer of its atlas.</summary>
    internal int m_iAtlasIdx, m_iPlayAnimIdx;
    bool m_bHasValidRenderData;
    readonly Vector2[] m_kVertScratch = new Vector2[4];  // the grid lines, from the drawing corner

    private protected override bool IsMark => m_kChilds.Count == 0 && !m_bClickable;

    /// <summary>
    /// The sum for both sides of an axis: with 10, a picture 100 wide becomes 110, not 120.
    /// </summary>
    Vector2 Padding => new(m_iHorizontalPadding, m_iVerticalPadding);
    internal Vector2 RenderSize => m_kRect.Size + Padding;
    public override Vector2 GetSize() => m_bIgnorePadding ? m_kRect.Size : RenderSize;

    public override partial void Renew();

    internal override void Copy(Graphic src) {
        base.Copy(src);
        if (src is not Image image) return;
        MainSprite.Copy(image.MainSprite);
        m_bUseChildSize = image.m_bUseChildSize;
        m_iVerticalPadding = image.m_iVerticalPadding;
        m_iHorizontalPadding = image.m_iHorizontalPadding;
        m_bClickable = image.m_bClickable;
        m_bIgnorePadding = image.m_bIgnorePadding;
        m_kColor = image.m_kColor;
    }

    internal override Graphic BuildNew(Panel panel) {
        var image = (Image)m_MeshUINodePoolInst.GetNode(GraphicType.Image)!;
        image.Copy(this);
        // Copy leaves out the atlas layer, which is found here. Init must come after this, as it
        // maps the grid lines through UvRect, and Shape after Init, whose type and borders it
        // uses.
        image.WriteImageToDynamic();
        image.MainSprite.Init();
        image.Shape();
        image.BuildChildren(this, panel);
        // Added after the children, so a clickable image on this plate stands earlier in the list.
        // OnClick takes the first hit and thus finds it before the plate.
        if (m_bClickable) panel.m_kClickableList.Add(image);
        return image;
    }

    internal override void OnRelease() {
        if (m_iPlayAnimIdx != 0) MeshUIAnimManager.Instance.Forget(this);
        base.OnRelease();
    }

    public override void SetImage(Sprite sprite, string name) {
        if (m_iPlayAnimIdx != 0) MeshUIAnimManager.Instance.Forget(this);
        (MainSprite.m_kSprite, MainSprite.m_sSpriteName) = (sprite, name);
        // ShowFrame may have left the layer and UvRect of a frame, and the type Cell; this and
        // Init work them out from the sprite again.
        WriteImageToDynamic();
        MainSprite.Init();
        Shape();
    }

    public override bool SetRectWH(int width, int height) {
        if (!base.SetRectWH(width, height)) return false;
        // The quads hold finished corners, so a new size means building them again.
        Shape();
        return true;
    }

    public override void SetColor(Colour colour) {
        m_kColor = colour;
        // Needs no new layout. Without a record the colour waits in the field until InitJobData
        // shows it.
        ShowColour();
    }

    public override void PlayMeshUIAnim(string name) => MeshUIAnimManager.Instance.PlayAnim(this, name);
    public override void StopMeshUIAnim(bool force) => MeshUIAnimManager.Instance.StopAnim(this, force);

    // ---- layout ----

    internal override void RebuildSize() {
        base.RebuildSize();
        if (!m_bUseChildSize || m_kChilds.Count == 0) return;
        // The first child counts even while it is switched off, with the size it last had. Padding
        // of its own is left out.
        var size = m_kChilds[0].GetUnscaledSize();
        if (size == m_kRect.Size) return;
        (m_kRect.Width, m_kRect.Height) = (size.X, size.Y);
        Shape();
    }

    internal override void UpdateNodePos() {
        base.UpdateNodePos();
        // Called even for no shift, since the base sets only the field and this also writes the
        // corner into the draw record. With padding ignored, a picture 100 wide with 10 of padding
        // is drawn 110 wide from 5 further left, so it sticks out evenly.
        MoveDrawAnchor(m_bIgnorePadding ? Padding * -0.5f : default);
    }

    // ---- drawing ----

    private protected override Colour Tint => m_kColor;

    internal override bool NeedDraw() => m_bHasValidRenderData && base.NeedDraw();

    private protected override void InitJobData() {
        m_iDrawDataIdx = m_MeshUIJobManagerInst.GetFreeDrawData();
        // No record was to be had: nothing is drawn, and the next PrepareDrawData asks again.
        if (m_iDrawDataIdx < 0) return;
        m_MeshUIJobManagerInst.GetDrawData(m_iDrawDataIdx).m_bIsChar = false;
        ShowColour();
    }

    /// <summary>Shows another part of the textures, in the same shape.</summary>
    internal void ShowFrame(int layer, Rect uv) {
        (m_iAtlasIdx, MainSprite.UvRect, MainSprite.m_eType) = (layer, uv, MeshUISprite.Type.Cell);
        Shape();
    }

    /// <summary>Its size or picture has changed.</summary>
    void Shape() {
        // Done even without a record, because PrepareDrawData later calls SetDrawData alone and
        // relies on these lines.
        if (MainSprite.IsGrid) BuildVertScratch();
        m_bHasValidRenderData = RenderSize.X > 0 && RenderSize.Y > 0 && MainSprite.UvRect.Width > 0 && MainSprite.UvRect.Height > 0;
        SetDrawData();
    }

    private protected override void SetDrawData() {
        if (m_iDrawDataIdx < 0) return;
        ref var draw = ref m_MeshUIJobManagerInst.GetDrawData(m_iDrawDataIdx);
        // Quads are added one by one, so those of the last shape must go first.
        draw.Clear();
        if (MainSprite.IsGrid) {
            // Up to nine quads, column by column. Columns and rows without extent are left out,
            // such as the middle one when borders meet.
            var (v, u) = (m_kVertScratch, MainSprite.m_kUVScratch);
            for (int i = 0; i < 3; i++)
                for (int j = 0; j < 3; j++)
                    if (v[i + 1].X > v[i].X && v[j + 1].Y > v[j].Y)
                        draw.Add(new(v[i].X, v[j].Y, v[i + 1].X, v[j + 1].Y), new(u[i].X, u[j].Y, u[i + 1].X, u[j + 1].Y));
        } else draw.Add(new(0, 0, RenderSize.X, RenderSize.Y), new(MainSprite.UvRect.X, MainSprite.UvRect.Y, MainSprite.UvRect.XMax, MainSprite.UvRect.YMax));
        (draw.m_iSpriteCount, draw.m_kDrawAnchorPos, draw.m_iAtlas_SDFCfgId) = ((short)draw.m_kRectArray.Count, m_kDrawAnchorPos, (byte)m_iAtlasIdx);
    }

    // Borders keep their width until they meet.
    void BuildVertScratch() {
        // Borders that don't fit share the size in proportion: 30 and 10 in a width of 20 become
        // 15 and 5, and both middle lines fall on 15.
        var (size, border, padding) = (RenderSize, MainSprite.m_kBorder, MainSprite.m_kPadding);
        float x = border.X + border.Z, y = border.Y + border.W;
        if (x > 0 && x >= size.X) (border.X, border.Z) = (border.X * size.X / x, border.Z * size.X / x);
        if (y > 0 && y >= size.Y) (border.Y, border.W) = (border.Y * size.Y / y, border.W * size.Y / y);
        (m_kVertScratch[0], m_kVertScratch[1]) = (new(padding.X, padding.Y), new(border.X, border.Y));
        (m_kVertScratch[2], m_kVertScratch[3]) = (size - new Vector2(border.Z, border.W), size - new Vector2(padding.Z, padding.W));
    }

    void WriteImageToDynamic() {
        if (MainSprite.m_kSprite is not { Texture: { } texture } sprite) {
            MDebug.singleton.AddErrorLogF("Node:{0} Image With Empty Texture!", m_iNodeIdx);
            return;
        }
        if (string.IsNullOrEmpty(MainSprite.m_sSpriteName)) MainSprite.m_sSpriteName = sprite.Name;
        var place = m_MeshUIManagerInst.SetImage(texture, MainSprite.m_sSpriteName);
        if (place.texIdx < 0) {
            MDebug.singleton.AddErrorLog("DynamicAtlasManager SetImamge Faild " + MainSprite.m_sSpriteName);
            return;
        }
        m_iAtlasIdx = place.atlasIdx;
        // Without a rectangle UvRect stays as it was; an empty one keeps the image hidden through
        // Shape.
        if (m_MeshUIManagerInst.GetTextureRect(place) is { } uv) MainSprite.UvRect = uv;
    }
}
