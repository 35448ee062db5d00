using System.Numerics;
using System.Text;
using Engine;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Hud;

/// <summary>What the filters of a view name: what is hidden, or all that is shown.</summary>
public enum MapFilterMode { Blacklist, Whitelist }

/// <summary>
/// A map on the screen: a small one that goes with the player, or a large one to scroll and zoom.
/// Scripts set it up; elements of the interface show its meshes.
/// </summary>
public sealed partial class MapView(string kName) {
    MapViewConfig m_kConfig = new();
    MapViewRenderer? m_kRenderer;
    MapObjectPool? m_kObjectPool;
    MapFilterMode m_eFilterMode;
    readonly HashSet<MapObjType> m_kTypeFilterSet = [];
    readonly HashSet<ulong> m_kObjFilterSet = [];
    bool m_bActive;
    Label? m_kPlayerPosTextX, m_kPlayerPosTextY;
    InputField? m_kPlayerPosInputX, m_kPlayerPosInputY;
    Transform? m_kMapFlag, m_kMapMoveNode;
    readonly StringBuilder m_kPosStringBuilder = new(10);

    public MapObjectPool? ObjectPool => m_kObjectPool;
    public bool IsActive => m_bActive;
    public MapViewConfig Config => m_kConfig;
    public MapViewRenderer? Renderer => m_kRenderer;

    bool IsBig => m_kConfig.ViewType == MapViewType.BigMap;

    public override string ToString() => kName;

    /// <summary>Makes its meshes, if there is something to draw them with. Views do so by themselves.</summary>
    public void InitRenderer() {
        if (m_kRenderer != null || !MapObjMgr.singleton.ResourceReady) return;
        m_kRenderer = new(kName);
        m_kRenderer.Init(m_kConfig);
        m_kRenderer.CreateDecorateMesh();
        m_kRenderer.CreateBgMesh();
        m_kRenderer.CreateTxtMesh();
        m_kRenderer.CreateSpriteMesh();
        if (MapObjMgr.singleton.MapConfigData?.GetConfigData("MapTxt") is MTextConfigData style)
            (m_kTextUIOffset, m_fTextFontSize) = (new(style.TextUIOffset.X, style.TextUIOffset.Y), style.Size);
    }

    // ---- how it is set up ----

    /// <summary>What stands on it.</summary>
    public void BindObjectPool(MapObjectPool? pool) => m_kObjectPool = pool;

    /// <summary>Only an active one is drawn.</summary>
    public void SetActive(bool bActive) => m_bActive = bActive;
    public void SetViewType(int iType) => m_kConfig.ViewType = (MapViewType)iType;

    /// <summary>The window that the map is seen through, in units of the interface.</summary>
    public void SetViewSize(float fWidth, float fHeight) => (m_kConfig.ViewWidth, m_kConfig.ViewHeight) = (fWidth, fHeight);

    /// <summary>All of a large map without zoom, in units of the interface.</summary>
    public void SetContentSize(float fWidth, float fHeight) => (m_kConfig.ContentWidth, m_kConfig.ContentHeight) = (fWidth, fHeight);

    /// <summary>Scrolls a large map.</summary>
    public void SetCenterOffset(float fX, float fY) => (m_kConfig.CenterOffsetX, m_kConfig.CenterOffsetY) = (fX, fY);

    /// <summary>The zoom of a small map, within its limits.</summary>
    public void SetScale(float fScale) => m_kConfig.CurrentScale = Math.Max(m_kConfig.MinScale, Math.Min(m_kConfig.MaxScale, fScale));

    /// <summary>The zoom of a large map.</summary>
    public void SetScale(float fScaleX, float fScaleY) => (m_kConfig.ScaleX, m_kConfig.ScaleY) = (fScaleX, fScaleY);
    public void SetFollowParam(int eFollowType, float fOffsetX, float fOffsetY) {
        m_kConfig.FollowType = (MapFollowType)eFollowType;
        m_kConfig.FollowOffsetX = fOffsetX;
        m_kConfig.FollowOffsetY = fOffsetY;
    }

    /// <summary>Its picture, and one on top; empty: none.</summary>
    public void SetBg(string? kBgImageName, string? kDecorateImageName) =>
        (m_kConfig.BackgroundImage, m_kConfig.DecorateImage) = (kBgImageName ?? "", kDecorateImageName ?? "");

    /// <summary>Fetches a picture, and the icons of all that stands there, also while nobody sees the map. Says whether the picture has come.</summary>
    public bool Fetch(string? picture) {
        if (m_kRenderer == null) return false;
        for (int type = 0; type < (int)MapObjType.Count; type++) {
            if (m_kObjectPool?.GetObjsByType(type) is { } objects) foreach (var (_, data) in objects) m_kRenderer.SpriteMesh?.Fetch(data.m_kSpriteName);
        }
        return m_kRenderer.BgMesh?.Fetch(picture)?.spriteTexture.Alive() == true;
    }

    /// <summary>The camera that took the picture.</summary>
    public void SetMapCameraInfo(Vector3 kCameraPosition, Quaternion kCameraRotation, Matrix4 kP,
        int iWidth, int iHeight, float fOrthographicSize, float fAspect, int iMapFlipType) {
        m_kConfig.CameraPosition = kCameraPosition;
        m_kConfig.CameraRotation = (MapFlipType)iMapFlipType switch {
            MapFlipType.FlipX => kCameraRotation * new Quaternion(0, 1, 0, 0),
            MapFlipType.FlipY => kCameraRotation * new Quaternion(1, 0, 0, 0),
            MapFlipType.FlipXY => kCameraRotation * new Quaternion(0, 0, 1, 0),
            _ => kCameraRotation
        };
        (int width, int height) = iWidth == 2 * iHeight ? (1024, 512) : iHeight == 2 * iWidth ? (512, 1024) : (1024, 1024);
        (m_kConfig.CameraPixelWidth, m_kConfig.CameraPixelHeight, m_kConfig.HalfMapSize) = (width, height, new(width / 2, height / 2));
        m_kConfig.OrthograhicSize = fOrthographicSize;
        m_kConfig.Aspect = fAspect;
        m_kConfig.ProjectionMatrix = kP;
        m_kConfig.FlipType = (MapFlipType)iMapFlipType;
    }

    /// <summary>The arrow of the player, and the node that carries the map.</summary>
    public void SetNodeInfo(Transform? kMapFlag, Transform? kMapMoveNode) => (m_kMapFlag, m_kMapMoveNode) = (kMapFlag, kMapMoveNode);

    // ---- where the player is, in figures ----

    public void SetPlayerPosText(Component? kTextX, Component? kTextY) => (m_kPlayerPosTextX, m_kPlayerPosTextY) = (kTextX as Label, kTextY as Label);
    public void SetPlayerPosInputField(Component? kInputX, Component? kInputY) =>
        (m_kPlayerPosInputX, m_kPlayerPosInputY) = (kInputX as InputField, kInputY as InputField);

    public void SetPlayerPosInfo(int iX, int iZ) {
        if (m_kConfig.ViewType == MapViewType.MiniMap) {
            if (!m_kPlayerPosTextX.Alive()) return;
            m_kPlayerPosTextX.Text = m_kPosStringBuilder.Clear().Append(iX).Append(',').Append(iZ).ToString();
            return;
        }
        if (m_kPlayerPosTextX.Alive()) m_kPlayerPosTextX.Text = iX.ToString();
        if (m_kPlayerPosTextY.Alive()) m_kPlayerPosTextY.Text = iZ.ToString();
        if (m_kPlayerPosInputX.Alive()) m_kPlayerPosInputX.Text = iX.ToString();
        if (m_kPlayerPosInputY.Alive()) m_kPlayerPosInputY.Text = iZ.ToString();
    }

    // ---- what is shown ----

    public void SetFilterMode(int iMode) => m_eFilterMode = (MapFilterMode)iMode;
    public void AddTypeFilter(int iType) => m_kTypeFilterSet.Add((MapObjType)iType);
    public void RemoveTypeFilter(int iType) => m_kTypeFilterSet.Remove((MapObjType)iType);
    public void ClearTypeFilter() => m_kTypeFilterSet.Clear();
    public void AddObjFilter(ulong iId) => m_kObjFilterSet.Add(iId);
    public void RemoveObjFilter(ulong iId) => m_kObjFilterSet.Remove(iId);
    public void ClearObjFilter() => m_kObjFilterSet.Clear();

    public void SetTypeVisible(int iType, bool bVisible) {
        if (bVisible == (m_eFilterMode == MapFilterMode.Whitelist)) AddTypeFilter(iType);
        else RemoveTypeFilter(iType);
    }

    /// <summary>Shows only the types of a set, or hides only them.</summary>
    public void SetFilterMask(ulong ulMask, bool bVisible) {
        ClearTypeFilter();
        for (int type = 0; type < (int)MapObjType.Count; type++) SetTypeVisible(type, (ulMask >> type & 1) != 0 == bVisible);
    }

    internal bool ShouldRender(MapObjType eType, ulong iId) =>
        (m_kTypeFilterSet.Contains(eType) || m_kObjFilterSet.Contains(iId)) == (m_eFilterMode == MapFilterMode.Whitelist);

    // ---- its life ----

    public void ForceRedraw() {
        UpdateOffset();
        Draw();
    }

    public void OnUpdate() => ForceRedraw();
    public void OnLateUpdate() { }
    public void Uninit() => Release();

    /// <summary>Ends the view. It is as new when somebody asks for its number again.</summary>
    public void Release() {
        foreach (ulong id in m_kTextNodeByObjId.Keys) m_kTextReleaseList.Add(id);
        ReleaseTexts();
        m_kActiveTextObjIds.Clear();
        m_kRenderer?.Release();
        ClearTypeFilter();
        ClearObjFilter();
        (m_kRenderer, m_kConfig, m_kObjectPool, m_bActive, m_eFilterMode) = (null, new(), null, false, default);
        (m_kPlayerPosTextX, m_kPlayerPosTextY, m_kPlayerPosInputX, m_kPlayerPosInputY, m_kMapFlag, m_kMapMoveNode) = (null, null, null, null, null, null);
    }
}
