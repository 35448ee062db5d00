using Engine;
using Engine.Graphics;
using Engine.Inputs;
using Vexmoor.Base;

namespace Client.UI;

/// <summary>Shows with the mouse's arrow what a click would do. A type without a picture has the arrow of the system.</summary>
public sealed class LC_CursorManager : Singleton<LC_CursorManager> {
    /// <summary>Who draws the cursor: the system, nobody, or an element that follows the mouse.</summary>
    public enum CursorMode { Normal, Hidden, Attach }

    /// <summary>The picture of a type, and how large it is beside the others.</summary>
    public sealed class CursorParams(string path, float ratio) {
        public string m_sCursorPath = path;
        public float m_fCursorSizeRatio = ratio;
        internal Texture? Picture;
        internal long Load;
    }

    const int FOCUS_RESTORE_FRAMES = 3, m_iOriH = 32;

    public static float m_fSingleRatio = 1, m_fGlobalRatio = 1;

    readonly Dictionary<enum_CursorType, CursorParams> m_kCursorDic = [];
    int m_iFocusRestoreCountdown;
    bool m_bInited;
    Texture? shown;
    float shownRatio;

    public CursorMode m_eCursorMode = CursorMode.Normal;
    public enum_CursorType m_eCurCursorType = enum_CursorType.NormalAble;
    /// <summary>What the mouse is over doesn't change the cursor.</summary>
    public bool m_bBlockNode;
    // Kept for the scripts.
    public bool m_bIsInGameScene, m_bIsMouseOutOfBounds;

    public bool m_bIsAttachMode => m_eCursorMode == CursorMode.Attach;
    public bool m_bVisible => m_eCursorMode != CursorMode.Hidden;

    public override bool Init() {
        if (m_bInited) return true;
        (m_bInited, m_eCursorMode) = (true, CursorMode.Normal);
        foreach (var (type, ratio) in new[] {
            (enum_CursorType.None, 1f), (enum_CursorType.NormalAble, 1),
            (enum_CursorType.Attack, 1), (enum_CursorType.Chat, 1.1f),
            (enum_CursorType.ChatFinal, 1.1f), (enum_CursorType.Door, 1.1f),
            (enum_CursorType.Expand, 1.2f), (enum_CursorType.View, 1),
            (enum_CursorType.HandDown, 1.1f), (enum_CursorType.HandUp, 1.1f),
            (enum_CursorType.Expand_R, 1.2f)
        }) m_kCursorDic[type] = new("", ratio);
        return base.Init();
    }

    /// <summary>The scripts end: the system draws its arrow again, and no type has a picture.</summary>
    internal void ForgetScripts() {
        foreach (var one in m_kCursorDic.Values) if (one.Load > 0) CoreSetting.m_kResourceLoader?.UnLoadUObjectByID(one.Load);
        m_bInited = false;
        Init();
        (m_eCurCursorType, m_fSingleRatio, m_fGlobalRatio) = (enum_CursorType.NormalAble, 1, 1);
        ApplyCursorMode();
        ResetCursor();
    }

    /// <summary>The mouse is over the interface.</summary>
    public static bool IsHoveringUI() => MyInput.IsHoveringUI(null);

    /// <summary>Shows another type, as long as the system draws the cursor.</summary>
    public void SetCursorType(int iCursorType, bool bForce) {
        if (!m_bInited || m_eCursorMode != CursorMode.Normal || !App.HasFocus) return;
        if (!m_kCursorDic.ContainsKey((enum_CursorType)iCursorType)) throw new ArgumentException($"There is no cursor {(enum_CursorType)iCursorType}");
        m_eCurCursorType = (enum_CursorType)iCursorType;
        if (bForce) shown = null;
        Show();
    }

    public void SetCursorSizeRatio(float fRatio) {
        m_fGlobalRatio = fRatio;
        SetCursorType((int)m_eCurCursorType, false);
    }

    /// <summary>Gives a type its picture, by the name of the asset; without a name it has the arrow again.</summary>
    public void RefreshCursorType(int eCursorType, string sPath) {
        if (!m_kCursorDic.TryGetValue((enum_CursorType)eCursorType, out var wanted)) return;
        wanted.m_sCursorPath = sPath;
        if (CoreSetting.m_kResourceLoader is not { } loader) return;
        long before = wanted.Load;
        if (sPath.Length == 0) {
            wanted.Load = 0;
            Take(null);
        } else wanted.Load = loader.LoadUObjectAsync(sPath, asset => {
            if (wanted.m_sCursorPath != sPath) return;
            if (asset is not Texture) Log.Warning($"The cursor \"{sPath}\" is no picture");
            Take(asset as Texture);
        });
        if (before > 0) loader.UnLoadUObjectByID(before);

        void Take(Texture? picture) {
            wanted.Picture = picture;
            if ((int)m_eCurCursorType == eCursorType) Show();
        }
    }

    // Only when it is another one: the system takes its time.
    void Show() {
        var wanted = m_kCursorDic[m_eCurCursorType];
        var picture = wanted.Picture.Alive() ? wanted.Picture : null;
        float ratio = wanted.m_fCursorSizeRatio * m_fSingleRatio * m_fGlobalRatio;
        if (picture == shown && ratio == shownRatio) return;
        (shown, shownRatio) = (picture, ratio);
        Cursor.Set(picture, (int)MathF.Round(m_iOriH * ratio));
    }

    /// <summary>In every frame: some systems forget the cursor when the window comes to the front.</summary>
    public void UpdateLogic() {
        if (m_iFocusRestoreCountdown > 0 && --m_iFocusRestoreCountdown == 0) SetCursorType((int)m_eCurCursorType, true);
    }

    public void OnFocusRestore() => m_iFocusRestoreCountdown = FOCUS_RESTORE_FRAMES;

    public void SetCursorAttach(bool bAttached) => Change(bAttached ? CursorMode.Attach : CursorMode.Normal);

    public void SetCursorVisible(bool visible) => Change(visible ? CursorMode.Normal : CursorMode.Hidden);

    void Change(CursorMode mode) {
        m_eCursorMode = mode;
        ApplyCursorMode();
    }

    /// <summary>After the mode was set.</summary>
    public void ApplyCursorMode() => Cursor.Visible = m_eCursorMode == CursorMode.Normal;

    /// <summary>The arrow of the system.</summary>
    public void ResetCursor() {
        (shown, shownRatio) = (null, 0);
        Cursor.Set(null);
    }
}
