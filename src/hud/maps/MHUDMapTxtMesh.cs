/*
 * Keeps a list of names for a map and turns their letters into quads. GetTxtData hands out a node
 * whose text the caller fills in, and ReleaseTxtData takes it back. OnDraw clears the mesh, lays
 * out the names that have changed, adds the letters of the visible ones in list order and tells
 * the listeners. Letters come from the MapFontHelper given to Init. When one of its fonts rebuilds
 * its texture, the places of letters in it no longer hold, so an event marks all names to be laid
 * out anew.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using HUD.Font;

namespace Client.Hud;

/// <summary>The names on a large map. Each is laid out again only when it changes.</summary>
public sealed class MHUDMapTxtMesh(string kMeshName) : IMHUDMapMesh {
    const int Room = 128;
    const float Inside = 0.001f;                        // pixels beyond the edge, so that rounding leaves nothing outside

    MapFontHelper? m_kFontHelper;
    readonly MDoublyList<MTextData> m_kDataLinkedList = new();
    MTextConfigData? m_kTxtConfigData;
    readonly MMeshVertexData m_kMeshVertexData = new(Room);
    /// <summary>
    /// The first flag asks for all names to be laid out again, changed or not; isLayingOut keeps a
    /// font event that comes during Fill from starting a draw inside it.
    /// </summary>
    bool m_bIsFontTextRebuilt, m_bAutoAdaptBorderTxtPos, isLayingOut;
    int m_iLastDrawFrame = -1;
    readonly float m_fTxtRatio = 1;
    float m_fFontPercentWidth;
    Action? m_OnDrawListeners;
    Material? m_kMeshMat;

    /// <summary>That of the view, whose picture names stay on.</summary>
    public MapViewConfig? MapViewConfig { get; set; }
    /// <summary>How wide letters are in the name that was drawn last.</summary>
    public float FontPercentWidth => m_fFontPercentWidth;
    /// <summary>Names at the edge of the picture move inwards.</summary>
    public bool AutoAdaptBorderTxtPos { set => m_bAutoAdaptBorderTxtPos = value; }

    public MMeshVertexData GetMeshVertexData() => m_kMeshVertexData;
    public Material? GetMaterial() => m_kMeshMat;
    public int GetSDFCfgIndex(string kCfgName) => 0;

    public override string ToString() => kMeshName;

    /// <summary>Without a style it stays without names.</summary>
    public void Init(MapFontHelper fontHelper, Material? kMeshMat, MTextConfigData? kTxtConfigData, int iOffsetSortingOrder = 0) {
        (m_kFontHelper, m_kMeshMat, m_kTxtConfigData) = (fontHelper, kMeshMat, kTxtConfigData);
        if (kTxtConfigData == null) {
            MDebug.singleton.AddErrorLog("miniMapTextMesh load failed");
            return;
        }
        // This only starts the loading; until the font is there, Fill leaves names with 0 letters.
        fontHelper.InitMapFont(kMeshMat, kTxtConfigData);
        HUD_DisplayMgr.FontRebuiltEvent += _rebuiltFontTexture;
    }

    public void AddOnDrawListener(Action callback) => m_OnDrawListeners = m_OnDrawListeners - callback + callback;
    public void RemoveOnDrawListener(Action callback) => m_OnDrawListeners -= callback;

    // ---- names ----

    /// <summary>A new name, which can't be seen yet.</summary>
    public MDoublyList<MTextData>.ListNode GetTxtData() {
        // An object from the pool may still carry the values of an earlier name, so the starting
        // values are set here.
        var text = MActionObjectPool<MTextData>.Get();
        text.Visible = false;
        if (m_kTxtConfigData != null) text.SetDataByConfig(m_kTxtConfigData);
        (text.Context, text.Scale, text.Position) = ("", 1, default);
        return m_kDataLinkedList.AddTail(text);
    }

    /// <summary>
    /// Also empties the caller's variable, as the text may soon serve another name; a second call
    /// then finds null and does nothing.
    /// </summary>
    public void ReleaseTxtData(ref MDoublyList<MTextData>.ListNode? kNode) {
        if (kNode == null) return;
        MActionObjectPool<MTextData>.Release(kNode.data);
        m_kDataLinkedList.Delete(kNode);
        kNode = null;
    }

    /// <summary>Lays a name out now, if it has changed.</summary>
    public void RequestFillText(MTextData kTextData) { if (kTextData.ContextIsChange) Fill(kTextData); }

    /// <summary>How far a name must move to the right to stay on the picture; to the left: less than 0.</summary>
    public float CountAdaptBorderOffsetX(MTextData kTextData, Vector2 kPosition) {
        // A name without letters doesn't move, so a changed one needs RequestFillText before this
        // question.
        if (!m_bAutoAdaptBorderTxtPos || kTextData.ContextLen < 1 || MapViewConfig == null) return 0;
        float scale = kTextData.Scale * m_fTxtRatio, half = MapViewConfig.CameraPixelWidth / 2;
        var (first, last) = (kTextData.CharDatas![0].vertex, kTextData.CharDatas[kTextData.ContextLen - 1].vertex);
        bool isRight = (kTextData.OutlineLevel & ETextOutlineLevel.BottomRight) != 0, isLeft = (kTextData.OutlineLevel & ETextOutlineLevel.TopLeft) != 0;
        float left = first.X + Math.Min(isRight ? kTextData.OutlineOffset.X : 0, isLeft ? -kTextData.OutlineOffset.X : 0);
        // The left edge is tested first, so a name wider than the picture keeps its beginning in
        // view. With width 200, position −90 and a left end at −20, low is −110 and the answer
        // 10.001.
        if (kPosition.X + Math.Min(half, scale * left) is var low && low < -half) return -half - low + Inside;
        float right = last.Z + Math.Max(isRight ? kTextData.OutlineOffset.Z : 0, isLeft ? -kTextData.OutlineOffset.Z : 0);
        // The same from the other side: position 95 and a right end at 20 give high 115 and the
        // answer −15.001.
        return kPosition.X + Math.Max(-half, scale * right) is var high && high > half ? half - high - Inside : 0;
    }

    /// <summary>How far it must move up.</summary>
    public float CountAdaptBorderOffsetY(MTextData kTextData, Vector2 kPosition) {
        if (!m_bAutoAdaptBorderTxtPos || kTextData.ContextLen < 1 || MapViewConfig == null) return 0;
        // The first letter stands for the height of the whole name. With height 200, position −95
        // and its lower edge at −8, low is −103 and the answer 3.001.
        var letter = kTextData.CharDatas![0].vertex;
        float half = MapViewConfig.CameraPixelHeight / 2, low = kPosition.Y + letter.Y, high = kPosition.Y + letter.W;
        return low < -half ? -half - low + Inside : high > half ? half - high - Inside : 0;
    }

    // ---- each drawing step ----

    public void BeginDraw() => m_kMeshVertexData.ClearAll();

    public void OnDraw() {
        m_kMeshVertexData.ClearAll();
        _updateCharacterVertex();
        m_OnDrawListeners.Tell();
    }

    void _updateCharacterVertex() {
        if (m_kDataLinkedList.Empty()) return;
        m_iLastDrawFrame = Time.Frame;
        // A font that has to draw a letter may start its texture anew.
        for (int tries = 0; tries == 0 || m_bIsFontTextRebuilt && tries < 3; tries++) {
            bool isAll = m_bIsFontTextRebuilt;
            // Taken back before the filling, so that a rebuild caused by a letter of this pass is
            // noticed and brings another pass over all names. After three passes the flag may
            // still stand; the next draw then starts with all names.
            m_bIsFontTextRebuilt = false;
            for (var node = m_kDataLinkedList.Begin(); node != m_kDataLinkedList.End(); node = m_kDataLinkedList.Next(node))
                if (node.isValid && (isAll || node.data!.ContextIsChange)) Fill(node.data!);
        }
        for (var node = m_kDataLinkedList.Begin(); node != m_kDataLinkedList.End(); node = m_kDataLinkedList.Next(node))
            if (node is { isValid: true, data: { Visible: true, ContextLen: > 0 } }) AddLetters(node.data);
        m_kMeshVertexData.UpdateTriangles();
    }

    void AddLetters(MTextData text) {
        float scale = text.Scale * m_fTxtRatio;
        var w = text.OutlineOffset;
        m_fFontPercentWidth = 0;
        for (int i = 0; i < text.ContextLen; i++) {
            var letter = text.CharDatas![i];
            var v = letter.vertex;
            // Each outline is a copy of the letter, added before it so that it lies beneath. With
            // w = (1, −1, 1, −1) the first copy moves 1 right and 1 down, the third 1 left and 1
            // up.
            Outline(ETextOutlineLevel.BottomRight, w);
            Outline(ETextOutlineLevel.BottomLeft, new(-w.X, w.Y, -w.Z, w.W));
            Outline(ETextOutlineLevel.TopLeft, -w);
            Outline(ETextOutlineLevel.TopRight, new(w.X, -w.Y, w.Z, -w.W));
            Add(v, letter.color);
            m_fFontPercentWidth += (v.Z - v.X) * scale;

            void Outline(ETextOutlineLevel level, Vector4 by) { if ((text.OutlineLevel & level) != 0) Add(v + by, text.OutlineColor); }
            void Add(Vector4 at, Engine.Maths.Colour colour) =>
                m_kMeshVertexData.AddVertexData(at * scale,
                    letter.uvBottomLeft, letter.uvTopLeft, letter.uvTopRight, letter.uvBottomRight,
                    text.Position, colour, letter.fontIdx, text.SDFCfgId);
        }
        // The mean width of a letter after scaling. The caller passes only names with letters, so
        // this never divides by 0.
        m_fFontPercentWidth /= text.ContextLen;
    }

    void Fill(MTextData text) {
        isLayingOut = true;
        // Without a ready font the change mark stays, so that each draw tries again until the font
        // has come.
        if (m_kFontHelper is { IsReady: true }) _fillCharDataFromFontHelper(text); else text.ContextLen = 0;
        isLayingOut = false;
    }

    // Letter by letter, round the middle.
    void _fillCharDataFromFontHelper(MTextData text) {
        text.SetContextChangeFalse();
        text.ContextLen = 0;
        if (string.IsNullOrEmpty(text.Context)) return;
        // Must come before the letters are read: a font that grows may have to draw them first,
        // which can raise the rebuild event.
        m_kFontHelper!.Request(text.Context, text.Size, text.Style);
        var letters = text.CharDatas!;
        int pen = 0, count = 0;
        char before = '\0';
        foreach (char c in text.Context) {
            // A letter that no font has comes back as zeros with −1; its quad is empty, and its
            // index becomes 0 to fit a byte.
            int font = m_kFontHelper.GetCharacterInfo(c, out var info, text.Size, text.Style, before);
            // The list only grows: after a shorter text old letters remain behind, and ContextLen
            // says how many count.
            if (count >= letters.Count) letters.Add(MCommonObjectPool<MCharData>.Get());
            var letter = letters[count];
            letter.vertex = new(info.minX + pen, info.minY, info.maxX + pen, info.maxY);
            letter.uvBottomLeft = info.uvBottomLeft;
            letter.uvTopLeft = info.uvTopLeft;
            letter.uvTopRight = info.uvTopRight;
            letter.uvBottomRight = info.uvBottomRight;
            (letter.color, letter.fontIdx) = (text.TextColor with { A = text.TextColor.A * text.Alpha }, (byte)Math.Max(0, font));
            // The pen keeps whole pixels, so fractions are cut off: 10.6 moves it by 10, and a
            // bold letter of 10 by 12.
            pen += (int)TextMeshBuilder.AdvanceOf(info.advance, text.Style);
            if (count++ > 0) pen += text.CharDistance;
            before = c;
        }
        // The pen now holds the full width. Two letters of 10 with no extra distance end at 20,
        // and all move 10 to the left.
        for (int i = 0; i < count; i++) letters[i].vertex -= new Vector4(pen / 2f, 0, pen / 2f, 0);
        text.ContextLen = count;
    }

    void _rebuiltFontTexture(BaseFont kFont) {
        // Has also binds the font's present texture, so it must run before any new draw.
        if (m_kFontHelper?.Has(kFont) != true) return;
        m_bIsFontTextRebuilt = true;
        // If this frame is already drawn, its quads point into the old texture and are made again
        // at once; otherwise the flag waits for the next draw.
        if (!isLayingOut && m_iLastDrawFrame == Time.Frame) OnDraw();
    }

    public void OnRelease() {
        // The event is static and would keep this mesh alive and call it after its material is
        // gone.
        HUD_DisplayMgr.FontRebuiltEvent -= _rebuiltFontTexture;
        m_kFontHelper?.UnInitFont();
        m_kMeshVertexData.ClearAll();
        m_kMeshMat.Destroy();
        (m_kFontHelper, m_kTxtConfigData, m_kMeshMat, m_OnDrawListeners) = (null, null, null, null);
    }
}
