using Engine.Scenes;
using Engine.UI;

namespace Client.Hud;

/// <summary>What scripts keep of their maps.</summary>
public static class LC_MiniMapHelper {
    /// <summary>How far from the edge of a small map stands what is beyond it.</summary>
    public static float DEFAULT_ULTRA_VISION_OFFSET = 15;
    internal static readonly Dictionary<ulong, MapObjNode> m_kMapObjNodeDic = [];
    public static Label? m_kMiniMapPlayerPosText, m_kBigMapPlayerPosXText, m_kBigMapPlayerPosYText;
    public static InputField? m_kBigMapPlayerPosXInputField, m_kBigMapPlayerPosYInputField;
    public static bool m_bCameraEnable;
    public static int m_iMiniMapRenderTextureWidth = 4, m_iMiniMapRenderTextureHeight = 4;
    public static Transform? m_kCenterPlayer;

    public static void UnInit() {
        foreach (var node in m_kMapObjNodeDic.Values) node.Dispose();
        m_kMapObjNodeDic.Clear();
    }
}
