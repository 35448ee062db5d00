using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>A light seen as a camera, with the part of the ground where it counts and what it saw when the content was made.</summary>
public sealed partial class RD_VisibleLight : Component {
    [Stored] public List<Texture?> m_kLightDepthRtList = [];
    /// <summary>Where it counts, along X and Z of the world.</summary>
    [Stored] public Rect m_LightRect;
    /// <summary>One of the pictures is chosen by its number; else the first counts.</summary>
    [Stored] public bool m_bEnableMultiLightDepthRt;

    int m_iCurLightDepthIndex;
    Texture? m_kLightDepthRT;

    public Camera? m_kCamera { get; private set; }

    protected override void OnCreated() {
        m_kCamera = SceneObject.Get<Camera>();
        if (m_kCamera != null) m_kCamera.Enabled = false;
        else Log.Error($"{SceneObject.Scene?.Name}RD_VisibleLight must have a camera component 请地编同事在方向光对象操作一下", this);
    }

    protected override void OnEnabled() => RD_LightDepthManager.Instance?.Register(this);
    protected override void OnDisabled() => RD_LightDepthManager.Instance?.Unregister(this);

    public void SetLightDepthIndex(int index) {
        if (m_kLightDepthRtList.Count > 0 && (uint)index >= (uint)m_kLightDepthRtList.Count) Log.Info($"SetLightDepthIndex {index} 越界", this);
        else m_iCurLightDepthIndex = index;
    }

    public Texture? GetCurLightDepthRT() {
        if (!m_bEnableMultiLightDepthRt) foreach (var texture in m_kLightDepthRtList) if (texture.Alive()) return texture;
        if (m_kLightDepthRtList.Count == 0) return m_kLightDepthRT;
        if ((uint)m_iCurLightDepthIndex >= (uint)m_kLightDepthRtList.Count) {
            Log.Info("m_iCurLightDepthIndex 越界", this);
            m_iCurLightDepthIndex = 0;
        }
        return m_kLightDepthRT = m_kLightDepthRtList[m_iCurLightDepthIndex];
    }
}
