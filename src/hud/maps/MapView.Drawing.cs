/*
 * Turns the setup of a view and its pool of objects into one drawing. Draw first decides whether
 * the last drawing should stay, then adds the pictures, then calls DrawObjects, which finds all
 * that is in the window before it draws any of it, so that the limits can drop the lowest types.
 * UpdateOffset has to run before Draw, because PixelOf and PartOfPicture use the axes and the
 * shift that it leaves in the fields. Text nodes outlive a drawing: they are kept by the number of
 * their object, and go back when a drawing doesn't use them.
 */
using System.Numerics;
using System.Runtime.InteropServices;

namespace Client.Hud;

// What a view draws in every second frame: its pictures, then what stands there, then the names.
public sealed partial class MapView {
    const int MostIcons = 4096, MostNames = 400;        // of more than that the most important are shown
    const int Patience = 30;                            // so many times a map stands still until its next picture comes; then it does without
    const float EdgeMargin = 15, Nothing = 1e-10f;

    /// <summary>How the sizes of a large map stand to each other.</summary>
    public readonly struct BigMapFactors(MapViewConfig c) {
        /// <summary>
        /// With a picture of 1024 pixels, a window of 512 and a content of 2048, s1 is 2, s3 is 0.5
        /// and s5 is 4. Pixel 128 without zoom or offset then lands at 512, the right edge counted
        /// from the middle. Content may be zero on a small map, but only large maps use the
        /// results.
        /// </summary>
        public readonly float s1 = c.CameraPixelWidth / c.ViewWidth, s2 = c.CameraPixelHeight / c.ViewHeight, s3 = c.CameraPixelWidth / c.ContentWidth,
            s4 = c.CameraPixelHeight / c.ContentHeight, s5 = c.ContentWidth / c.ViewWidth, s6 = c.ContentHeight / c.ViewHeight;
        public readonly Vector2 kMapScale = new(c.ScaleX, c.ScaleY);

        /// <summary>A pixel of the picture in the window.</summary>
        internal Vector2 Place(Vector2 pixel, Vector2 offset) => (pixel * kMapScale + offset * new Vector2(s3, s4)) * new Vector2(s5, s6);
        internal Vector2 IconScale => new Vector2(s1, s2) * kMapScale;
    }

    /// <summary>
    /// At counts in pixels from the middle of the drawing. Sprite is null while the icon has no
    /// data; a name can be drawn all the same.
    /// </summary>
    readonly record struct Placed(ulong Id, MapObjData Data, SpriteTypeData? Sprite, Vector2 At, Vector2 Scale, bool HasName);

    readonly Dictionary<ulong, MDoublyList<MTextData>.ListNode> m_kTextNodeByObjId = [];
    /// <summary>
    /// Numbers whose names this drawing has used; the nodes of all others are given back at its
    /// end.
    /// </summary>
    readonly HashSet<ulong> m_kActiveTextObjIds = [];
    readonly List<ulong> m_kTextReleaseList = [];
    readonly List<Placed> placed = [];
    (Vector2 A, Vector2 B) pictured;                    // two ends of what the picture shows of the world
    /// <summary>
    /// Drawings left out in a row; back to 0 as soon as there is no reason to wait.
    /// </summary>
    int stoodStill;
    Vector2 m_kTextUIOffset;
    float m_fTextFontSize = 1;

    // A window that isn't laid out yet has no size.
    bool HasSize => m_kConfig.ViewWidth > 0 && m_kConfig.ViewHeight > 0 && (IsBig ? HasContent : m_kConfig.CurrentScale > 0);
    bool HasContent => m_kConfig.ContentWidth > 0 && m_kConfig.ContentHeight > 0 && m_kConfig.ScaleX > 0 && m_kConfig.ScaleY > 0;

    public void Draw() {
        if (!m_bActive || m_kRenderer == null) return;
        // HasSize comes first because IsPictured divides by the sizes. Counts 1 to 29 return
        // before BeginDraw, so the last drawing stays. From 30 on it draws again, and the count
        // keeps rising, so that it doesn't stop a second time during the same wait.
        stoodStill = HasSize && m_kRenderer.BgMesh?.Awaits(m_kConfig.BackgroundImage) == true && IsPictured() ? stoodStill + 1 : 0;
        if (stoodStill is > 0 and < Patience) return;
        m_kActiveTextObjIds.Clear();
        m_kRenderer.BeginDraw();
        if (HasSize) {
            var part = PartOfPicture();
            m_kRenderer.SetFlipType(m_kConfig.FlipType);
            if (m_kConfig.DecorateImage.Length > 0) m_kRenderer.DrawDecorate(m_kConfig.DecorateImage, part);
            if (m_kConfig.BackgroundImage.Length > 0) m_kRenderer.DrawBackground(m_kConfig.BackgroundImage, part);
            // Kept only when something is really drawn, so IsPictured compares with what is on the
            // screen and not with where the map has moved since.
            pictured = (WorldAt(Vector2.Zero), WorldAt(Vector2.One));
            DrawObjects();
        }
        // Without a size no name was used, so all nodes go back here.
        foreach (ulong id in m_kTextNodeByObjId.Keys) if (!m_kActiveTextObjIds.Contains(id)) m_kTextReleaseList.Add(id);
        ReleaseTexts();
        m_kRenderer.EndDraw();
    }

    // Between two pictures of a place the first one stays, and no map is empty. That of another place would mislead: then there is none for a while.
    bool IsPictured() {
        var (part, (a, b)) = (PartOfPicture(), pictured);
        var middle = WorldAt(new Vector2(part.X + part.Z, part.Y + part.W) / 2);
        // Negative only strictly between the ends, whichever of them is larger: between 100 and
        // 200, 150 gives 50 * -50, but 250 gives 150 * 50. Before the first drawing both ends are
        // equal, which never counts as pictured.
        return (middle.X - a.X) * (middle.X - b.X) < 0 && (middle.Y - a.Y) * (middle.Y - b.Y) < 0;
    }

    // What lies there on the picture, from 0 to 1.
    Vector2 WorldAt(Vector2 part) {
        var at = ManualScreenToWorldPoint(part.X * Pixels.X, part.Y * Pixels.Y, 10, 1);
        return new(at.X, at.Z);
    }

    // Left, bottom, right, top, from 0 to 1.
    Vector4 PartOfPicture() {
        var c = m_kConfig;
        if (c.ViewType is not (MapViewType.MiniMap or MapViewType.BigMap)) return new(0, 0, 1, 1);
        // The size of the whole picture at the present zoom, in units of the window.
        var whole = IsBig ? new Vector2(c.ContentWidth, c.ContentHeight) * new Vector2(c.ScaleX, c.ScaleY) : Pixels * c.CurrentScale;
        // A small map of 1024 pixels at scale 0.5 is 512 wide. Shifted by 64 in a window of 128,
        // its middle is 0.625 and half is 0.125, so it shows 0.5 to 0.75. The ends may pass 0 or 1
        // where the window reaches beyond the picture.
        var (middle, half) = (new Vector2(0.5f) + (IsBig ? -new Vector2(c.CenterOffsetX, c.CenterOffsetY) : m_kSelfScreenPos) / whole, Window / whole / 2);
        return new(middle - half, middle.X + half.X, middle.Y + half.Y);
    }

    // ---- what stands there ----

    void DrawObjects() {
        if (m_kObjectPool == null) return;
        var factors = new BigMapFactors(m_kConfig);
        // With 4100 things the first 4 are left out; with 410 names the first 10 names are.
        int names = PlaceObjects(factors), spareIcons = placed.Count - MostIcons, spareNames = names - MostNames;
        foreach (ref readonly var one in CollectionsMarshal.AsSpan(placed)) {
            // Stands before the check of icons, so that names of left out icons are counted too.
            // Things without a name don't use up the count.
            bool hasName = one.HasName && spareNames-- <= 0;
            if (spareIcons-- > 0) continue;             // types come in the order of their weight
            if (one.Sprite != null) {
                m_kRenderer!.SpriteMesh!.Add(one.Sprite, one.Data.m_kSpriteName!, one.At, one.Scale,
                    one.Data.m_kRotation, one.Data.m_kUV, MapViewRenderer.ColourOf(one.Data.m_kColor));
            }
            if (hasName) DrawName(one.Id, one.Data, factors);
        }
        // The data belong to the pool and may be given to something else, so none are held until
        // the next drawing.
        placed.Clear();
    }

    // Finds all that can be seen in the window; gives how many of them have names.
    int PlaceObjects(in BigMapFactors factors) {
        int names = 0;
        bool isSmall = m_kConfig.ViewType == MapViewType.MiniMap, takesNames = IsBig && m_kRenderer!.TxtMesh != null;
        // PlayerPixel needs a player.
        if (isSmall && MapObjMgr.singleton.Player == null) return 0;
        var own = isSmall ? PlayerPixel() : default;
        var (half, offset, iconScale) = (Pixels / 2, new Vector2(m_kConfig.CenterOffsetX, m_kConfig.CenterOffsetY), factors.IconScale);
        for (int type = 0; type < (int)MapObjType.Count; type++) {
            if (m_kObjectPool!.GetObjsByType(type) is not { Count: > 0 } objects) continue;
            foreach (var (id, data) in objects) {
                if (!data.m_bActive || !ShouldRender((MapObjType)type, id)) continue;
                var (at, scale) = (Vector2.Zero, data.m_kScale);
                if (IsBig) (at, scale) = (factors.Place(PixelOf(data.WorldPos), offset), scale * iconScale);
                else if (isSmall) (at, scale) = OnSmallMap(data, own);
                bool hasName = takesNames && !string.IsNullOrEmpty(data.m_kShowName);
                var sprite = m_kRenderer!.SpriteMesh?.GetSpriteData(data.m_kSpriteName);
                // Half the diagonal, so that a turned icon isn't cut off too early: 30 by 40
                // reaches 25 before scaling.
                var reach = (sprite == null ? 0 : sprite.size.Length() / 2) * scale;
                // A rough allowance, a full font size for each letter: 6 letters of size 20 add
                // 120 across and 40 up and down.
                if (hasName) reach += new Vector2(data.m_kShowName!.Length, 2) * m_fTextFontSize;
                if (Math.Abs(at.X) > half.X + reach.X || Math.Abs(at.Y) > half.Y + reach.Y) continue;
                placed.Add(new(id, data, sprite, at, scale, hasName));
                if (hasName) names++;
            }
        }
        return names;
    }

    Vector2 PlayerPixel() {
        var at = MapObjMgr.singleton.Player!.Position;
        var pixel = PixelOf(new(at.X, at.Z));
        // An axis that isn't followed stays at the middle of the picture, as Follow does it for
        // the node that carries the map.
        return new(m_kConfig.FollowType == MapFollowType.FollowPlayerZ ? 0 : pixel.X, m_kConfig.FollowType == MapFollowType.FollowPlayerX ? 0 : pixel.Y);
    }

    (Vector2 At, Vector2 Scale) OnSmallMap(MapObjData data, Vector2 own) {
        var away = (PixelOf(data.WorldPos) - own) * m_kConfig.CurrentScale - new Vector2(m_kConfig.FollowOffsetX, m_kConfig.FollowOffsetY);
        if (data.m_bUltraVision) {
            // Only X is the margin, but Y counts for whether one was given: 0 and 1 mean a margin
            // of 0, not the usual one.
            float margin = data.m_kUltraOffset.LengthSquared() < Nothing ? EdgeMargin : data.m_kUltraOffset.X;
            float radius = Math.Max(0, m_kConfig.ViewWidth * 0.5f - margin), length = away.Length();
            // In a window 200 wide the usual margin leaves a radius of 85, so 120 and 160 become
            // 51 and 68. With a radius of 0 a tiny length isn't divided by.
            if (length > radius) away = length > 1e-5f ? away / length * radius : default;
        }
        // From units of the window to pixels: 4 for each unit when 1024 pixels fill 256.
        var perUnit = Pixels / Window;
        return (away * perUnit, data.m_kScale * perUnit);
    }

    // ---- names ----

    // Below the icon, or above it where the picture ends below; from there as far away as it is told to be.
    void DrawName(ulong id, MapObjData data, in BigMapFactors factors) {
        var mesh = m_kRenderer!.TxtMesh!;
        if (!m_kTextNodeByObjId.TryGetValue(id, out var node)) m_kTextNodeByObjId[id] = node = mesh.GetTxtData();
        var text = node.data!;
        (text.Scale, text.Context) = (1, data.m_kShowName);
        mesh.RequestFillText(text);
        var (pixel, away) = (PixelOf(data.WorldPos), Vector2.Abs(m_kTextUIOffset));
        var below = new Vector2(pixel.X - away.X, pixel.Y - m_fTextFontSize - away.Y);
        float right = mesh.CountAdaptBorderOffsetX(text, below);
        // Place multiplies by s6 again, so dividing by it here leaves only the zoom to stretch the
        // distance.
        var place = mesh.CountAdaptBorderOffsetY(text, below) > 0
            ? pixel + (away + new Vector2(0, 20) / (data.m_kScale * factors.IconScale)) / factors.s6
            : pixel - new Vector2(away.X, away.Y + m_fTextFontSize) / factors.s6;
        text.Visible = true;
        var at = factors.Place(place + new Vector2(right / factors.s5, 0), new(m_kConfig.CenterOffsetX, m_kConfig.CenterOffsetY));
        // Added after the zoom, so this offset keeps its size on the screen however far the map is
        // zoomed.
        text.Position = new(at + data.m_kBigMapTextOffset * (Pixels / Window), 0);
        m_kActiveTextObjIds.Add(id);
    }

    /// <summary>
    /// Release calls this before it ends the renderer, while the mesh can still take its nodes
    /// back. Without a mesh, text and node go to their pools one by one.
    /// </summary>
    void ReleaseTexts() {
        foreach (ulong id in m_kTextReleaseList) {
            if (!m_kTextNodeByObjId.Remove(id, out var node)) continue;
            if (m_kRenderer?.TxtMesh is { } mesh) mesh.ReleaseTxtData(ref node!);
            else {
                MDebug.singleton.AddErrorLogF("MapView release text node without txt mesh, id={0}", id);
                MActionObjectPool<MTextData>.Release(node.data);
                MActionObjectPool<MDoublyList<MTextData>.ListNode>.Release(node);
            }
            m_kActiveTextObjIds.Remove(id);
        }
        m_kTextReleaseList.Clear();
    }
}
