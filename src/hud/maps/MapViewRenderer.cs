/*
 * Keeps the meshes of one map view and hands them the pictures, icons and names of each drawing
 * pass. Init stores the config that mesh creation and picture drawing read, so it comes first; the
 * Create methods then make what is still absent, and the Draw methods belong between BeginDraw and
 * EndDraw. Release lets go of the meshes and of the config too, so Init is needed again after it.
 * CP_UIMiniMapRawMesh picks the meshes up from here to show them.
 */
using System.Numerics;
using Engine.Maths;

namespace Client.Hud;

/// <summary>The four meshes of a view: its picture, another one on top, icons, and names. One that is missing draws nothing.</summary>
public sealed class MapViewRenderer(string kName) {
    /// <summary>
    /// It is compared with a squared length, so a vector shorter than 0.00001 counts as all zero.
    /// </summary>
    const float Nothing = 1e-10f;
    static readonly Vector4 Whole = new(0, 0, 1, 1);

    MHUDMapMesh? m_kBgMesh, m_kSpriteMesh, m_kDecorateMesh;
    MHUDMapTxtMesh? m_kTxtMesh;
    MapViewConfig? m_kConfig;

    public MHUDMapMesh? BgMesh => m_kBgMesh;
    public MHUDMapMesh? SpriteMesh => m_kSpriteMesh;
    public MHUDMapTxtMesh? TxtMesh => m_kTxtMesh;
    public MHUDMapMesh? DecorateMesh => m_kDecorateMesh;

    static MapObjMgr Manager => MapObjMgr.singleton;

    public void Init(MapViewConfig kConfig) => m_kConfig = kConfig;

    /// <summary>
    /// Until the manager's resources are ready CreatePicture gives null and the field stays empty,
    /// so a later call tries again; a mesh that exists is kept.
    /// </summary>
    public void CreateDecorateMesh() => m_kDecorateMesh ??= CreatePicture("_DecorateMesh");
    public void CreateBgMesh() => m_kBgMesh ??= CreatePicture("_BgMesh");

    public void CreateSpriteMesh() {
        if (!Manager.ResourceReady || m_kSpriteMesh != null) return;
        m_kSpriteMesh = new(kName + "_SpriteMesh", null);
        m_kSpriteMesh.Init(Manager.MapSpriteMeshMaterial?.Copy());
    }

    public void CreateTxtMesh() {
        if (!Manager.ResourceReady || m_kTxtMesh != null) return;
        var fonts = Manager.MapConfigData?.GetConfigData("NameToFontList") as MNameToFontList;
        // The text mesh gets the config of this moment: Init has to come before, and a config
        // given to Init later does not reach a text mesh already made.
        m_kTxtMesh = new(kName + "_TxtMesh") { AutoAdaptBorderTxtPos = true, MapViewConfig = m_kConfig };
        m_kTxtMesh.Init(new(), fonts?.GetData(EFontName.Common)?.font?.FontMaterial?.Copy(), Manager.MapConfigData?.GetConfigData("MapTxt") as MTextConfigData);
    }

    MHUDMapMesh? CreatePicture(string name) {
        if (!Manager.ResourceReady) return null;
        var mesh = new MHUDMapMesh(kName + name, null);
        mesh.Init(Manager.MapBgMeshMaterial?.Copy());
        // The flip type is read once, at creation; a later change has to go through SetFlipType.
        mesh.SetFlipType(m_kConfig?.FlipType ?? MapFlipType.None);
        return mesh;
    }

    // ---- each drawing step ----

    public void BeginDraw() {
        m_kBgMesh?.BeginDraw();
        m_kSpriteMesh?.BeginDraw();
        m_kTxtMesh?.BeginDraw();
        m_kDecorateMesh?.BeginDraw();
    }

    /// <summary>A part of the picture: left, bottom, right, top; all zero: the whole.</summary>
    public void DrawDecorate(string kImageName, Vector4 kUV) => Draw(m_kDecorateMesh, kImageName, kUV);
    public void DrawBackground(string kImageName, Vector4 kUV) => Draw(m_kBgMesh, kImageName, kUV);

    /// <summary>An icon. A colour that is all zero means white.</summary>
    public void DrawSprite(string kSpriteName, Vector2 kOffset, Vector2 kScale, Quaternion kRotation, Vector4 kUV, Vector4 kColor) =>
        m_kSpriteMesh?.AddSprite(kSpriteName, kOffset, kScale, kRotation, kUV, ColourOf(kColor));

    public void DrawText(string kText, Vector2 kPosition, Colour kColor, float fScale) {
        // The text is dropped when there is no text mesh or it hands out no entry.
        if (m_kTxtMesh?.GetTxtData().data is { } text) {
            text.Context = kText;
            text.Position = new(kPosition, 0);
            text.TextColor = kColor;
            text.Scale = fScale;
            text.Visible = true;
        }
    }

    public void EndDraw() {
        m_kBgMesh?.OnDraw();
        m_kSpriteMesh?.OnDraw();
        m_kTxtMesh?.OnDraw();
        m_kDecorateMesh?.OnDraw();
    }

    /// <summary>
    /// Icons and names are left out, so they are not turned over with the picture.
    /// </summary>
    public void SetFlipType(MapFlipType eFlipType) {
        m_kBgMesh?.SetFlipType(eFlipType);
        m_kDecorateMesh?.SetFlipType(eFlipType);
    }

    public void SetMapScale(float fScaleX, float fScaleY) {
        m_kBgMesh?.SetMapScale(fScaleX, fScaleY);
        m_kSpriteMesh?.SetMapScale(fScaleX, fScaleY);
        m_kDecorateMesh?.SetMapScale(fScaleX, fScaleY);
    }

    public void Release() {
        m_kDecorateMesh?.OnRelease();
        m_kBgMesh?.OnRelease();
        m_kTxtMesh?.OnRelease();
        m_kSpriteMesh?.OnRelease();
        (m_kBgMesh, m_kSpriteMesh, m_kTxtMesh, m_kDecorateMesh, m_kConfig) = (null, null, null, null, null);
    }

    /// <summary>
    /// (0, 0, 0, 0) gives white, while opaque black (0, 0, 0, 1) has a squared length of 1 and
    /// stays black.
    /// </summary>
    internal static Colour ColourOf(Vector4 colour) => colour.LengthSquared() < Nothing ? Colour.White : new(colour.X, colour.Y, colour.Z, colour.W);

    // As large as its camera saw it, however fine it is.
    void Draw(MHUDMapMesh? mesh, string image, Vector4 uv) {
        // A picture that is still loading is skipped, so it appears only if a later pass draws it
        // again.
        if (m_kConfig == null || mesh?.GetSpriteData(image) is not { IsLoading: false } sprite) return;
        // With a camera of 1024 x 1024 pixels, a picture of 512 x 512 is scaled by 2 and one of
        // 2048 x 2048 by 0.5, so both cover the same area.
        var scale = new Vector2(m_kConfig.CameraPixelWidth, m_kConfig.CameraPixelHeight) / sprite.size;
        mesh.Add(sprite, image, default, scale, Quaternion.Identity, uv.LengthSquared() < Nothing ? Whole : uv, Colour.White);
    }
}
