/*
 * Picks one of the registered lights by where the player stands and gives shaders its matrix and
 * depth picture as global values. OnUpdate chooses, and RefreshDepthData takes the choice over by
 * moving this object to the light and marking the picture stale. In RunTime an open OnUpdate then
 * draws it once through DrawDepth and afterwards only sends it; in OutLine the light's own camera
 * and stored picture are sent instead.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Lets shaders of figures ask whether a light sees them: by a picture of depths from that light, drawn once here or made with the content.</summary>
public sealed partial class RD_LightDepthManager : Component {
    /// <summary>
    /// With None nothing is drawn or sent, though RefreshDepthData still turns m_SelfCamera off.
    /// </summary>
    public enum LightDepth_Type_Enum { None, RunTime, OutLine }

    static readonly ValueName openName = "_OpenLDepth", matrixName = "light_VP", textureName = "_LightDepthTex";
    static RD_LightDepthManager? _instance;

    [Stored] public LightDepth_Type_Enum m_kLightDepthType = LightDepth_Type_Enum.RunTime;
    /// <summary>Without it nothing is drawn here.</summary>
    [Stored] public Shader? m_kLightShader;
    /// <summary>Pixels a side.</summary>
    [Stored] public int m_kShadowmapSize = 512;
    /// <summary>The camera that draws.</summary>
    [Stored] public Camera? m_SelfCamera;

    readonly List<RD_VisibleLight> m_kAllLightCache = [];
    bool m_bIsOpen = true, m_bDirty;
    Camera? m_kLightCamera;
    RD_VisibleLight? m_kLightCache, lookedFrom;         // lookedFrom: whose place and picture are in use
    RenderTexture? m_kSmTex;
    Transform? m_kPlayerTrans;

    public static RD_LightDepthManager? Instance => _instance.Alive() ? _instance : _instance = Scene.Find<RD_LightDepthManager>();

    public void OpenLightDepth() => m_bIsOpen = true;
    public void CloseLightDepth() => m_bIsOpen = false;
    public bool IsRunTime() => m_kLightDepthType == LightDepth_Type_Enum.RunTime;
    public bool IsOutLine() => m_kLightDepthType == LightDepth_Type_Enum.OutLine;
    public void SetLightDepthIndex(int index) { if (m_kLightCache.Alive()) m_kLightCache.SetLightDepthIndex(index); }
    public void SetPlayer(Transform? player) => m_kPlayerTrans = player;

    public void Register(RD_VisibleLight light) {
        if (m_kAllLightCache.Contains(light)) Log.Info("反复注册", light);
        else m_kAllLightCache.Add(light);
        // Reached for a light already listed too: in RunTime, with a light chosen, the picture is
        // drawn again.
        RefreshDepthData();
    }

    public void Unregister(RD_VisibleLight light) {
        m_kAllLightCache.Remove(light);
        if (m_kLightCache == light) m_kLightCache = null;
        // The picture belongs to lookedFrom alone, so the going of another light leaves it in use.
        if (lookedFrom != light) return;
        (lookedFrom, m_kLightCamera) = (null, null);    // nothing lies in the shade of a light that has gone
        ReleaseTexture();
        ShaderValues.Global.SetFloat(openName, 0);
    }

    protected override void OnUpdate() {
        // Only the switch goes to 0. Picture and m_bDirty stay, so after opening again the old
        // picture is sent without a new drawing, unless it was stale.
        if (!m_bIsOpen) { ShaderValues.Global.SetFloat(openName, 0); return; }
        m_kPlayerTrans = RD_RenderSetting.GetPlayerTr.Ask(null);
        if (m_kPlayerTrans.Alive()) ChooseLight(m_kPlayerTrans.Position);
        if (IsRunTime() && m_kLightCamera.Alive() && m_kLightShader.Alive()) {
            if (m_bDirty) DrawDepth(m_kLightCamera, m_kLightShader);
            Send(m_kLightCamera, m_kSmTex);
        } else if (IsOutLine() && m_kLightCache.Alive() && m_kLightCache.m_kCamera is { } camera) Send(camera, m_kLightCache.GetCurLightDepthRT());
    }

    protected override void OnDestroyed() {
        ReleaseTexture();
        ShaderValues.Global.SetFloat(openName, 0);
    }

    // Its far edges belong to the next one. Whoever leaves all of them keeps the last.
    void ChooseLight(Vector3 place) {
        // Where areas overlap, the light registered first wins. The Y of the area is the world's
        // Z. With X 10 and Width 5, a place at 10 is inside and one at 15 is not.
        foreach (var light in m_kAllLightCache) {
            var area = light.m_LightRect;
            if (place.X < area.X || place.X >= area.X + area.Width || place.Z < area.Y || place.Z >= area.Y + area.Height) continue;
            // Without this return the picture would be drawn anew in each frame.
            if (light == lookedFrom) return;
            m_kLightCache = light;
            RefreshDepthData();
            return;
        }
        if (m_kLightCache == null && m_kAllLightCache.Count > 0) m_kLightCache = m_kAllLightCache[0];
    }

    /// <summary>To be called when the light has moved: it looks anew.</summary>
    public void RefreshDepthData() {
        lookedFrom = m_kLightCache;
        if (m_kLightCache.Alive() && m_SelfCamera.Alive()) {
            m_kLightCamera = m_SelfCamera;
            m_kLightCamera.Enabled = false;             // it draws when asked
            m_bDirty = IsRunTime();
            if (m_kLightDepthType != LightDepth_Type_Enum.None) {
                m_kLightCamera.Clear = CameraClear.Depth;
                // This object is moved, not m_SelfCamera itself, so the camera follows only if it
                // sits on this object or below it.
                Transform.SetPose(m_kLightCache.Transform.Position, m_kLightCache.Transform.Rotation);
            }
            // In RunTime the old picture stays until DrawDepth replaces it; otherwise it is let go
            // below.
            if (IsRunTime()) return;
        }
        ReleaseTexture();
    }

    static void Send(Camera camera, Texture? depth) {
        // Has to precede reading Projection: the pictures are square, and the matrix must match
        // the one they were drawn with.
        camera.Aspect = 1;
        var values = ShaderValues.Global;
        // Switch and depth range in one: near 1 and far 31 send 30, while 0 means off.
        values.SetFloat(openName, camera.Far - camera.Near);
        values.SetMatrix(matrixName, camera.Projection * camera.WorldToView);
        if (depth.Alive()) values.SetTexture(textureName, depth);
    }

    void DrawDepth(Camera camera, Shader shader) {
        (m_bDirty, camera.Aspect) = (false, 1);
        // The old picture goes before its only reference is overwritten. A changed
        // m_kShadowmapSize counts from here on.
        ReleaseTexture();
        m_kSmTex = new(m_kShadowmapSize, m_kShadowmapSize, TextureFormat.R16, depth: true, linear: true) {
            Name = "Depth from a light", Filter = TextureFilter.Point,
        };
        LightDepthTextureRenderFeature.Draw(camera, shader, m_kSmTex);
    }

    void ReleaseTexture() {
        m_kSmTex?.DestroyNow();
        m_kSmTex = null;
    }
}
