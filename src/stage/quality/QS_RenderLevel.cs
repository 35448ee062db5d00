using Client.Base;
using Engine;
using Engine.Graphics;
using ZkQS.Render;

namespace ZkQS;

/// <summary>How the scripts set the cost of a picture: its size, its rate, and what it shows.</summary>
public sealed class QS_RenderLevel : QS_ModuleBase {
    const float INTERPOLATE_DURATION = 1, LowestScale = 0.1f, HighestScale = 2;

    static readonly int s_iHideUnitLayersMask =
        UT_Layer.MASK_MONSTER | UT_Layer.MASK_NPC | UT_Layer.MASK_ROLE | UT_Layer.MASK_ROLEGFX | UT_Layer.MASK_ROLEOUTLINE;

    /// <summary>The size of the display when the first game began.</summary>
    public static (int width, int height) m_kResolution;

    /// <summary>To be called when the window has moved to another display: the scale is set anew.</summary>
    public static Action? OnDisplayChanged;

    /// <summary>The main camera sees other layers, or its own again.</summary>
    public static event Action<int>? OnCameraMaskChange;
    public static event Action? OnCameraMaskReset;

    /// <summary>The picture is never smaller than this, whatever scripts ask for. Machines that draw without a graphics card want less.</summary>
    public static float LeastRenderScale = 1.5f;

    /// <summary>How much detail shaders may have. Up to 100 figures have flat shadows.</summary>
    public static int ShaderDetail = 300;

    /// <summary>Scripts give it, and change it.</summary>
    public Camera? m_kMainCamera {
        get;
        set {
            field = value;
            if (value.Alive() && value != before.Camera)
                before = (value, value.Enabled, value.Layers, value.PostProcessing, value.Shadows, value.Smooth);
        }
    }
    public Camera? m_kUICamera, m_kModelDisplayCamera;
    public int m_iNowResolutionType;

    QS_RenderLevel_PostEffect? m_kPostEffect;
    QS_RenderLevel_RT? m_kRenderTexture;
    float m_fRawTargetRenderScale = 1, m_fTargetRenderScale = 1, m_fStartRenderScale = 1;
    double? m_fInterpolateStartTime;                    // none while nothing changes
    bool m_bIsFirstTimeSet = true;
    (Camera? Camera, bool Enabled, LayerMask Layers, bool PostProcessing, bool Shadows, bool Smooth) before;

    /// <summary>The layers that were told last; none: all as usual.</summary>
    internal static readonly PerRun<int?> Seen = new();

    public QS_RenderLevel_PostEffect? PostEffect => m_kPostEffect;
    public QS_RenderLevel_RT? RenderTexture => m_kRenderTexture;

    public override void Init() {
        Gpu.VerticalSync = 0;
        (m_kPostEffect, m_kRenderTexture) = (new(), new());
        if (m_kResolution.width == 0) m_kResolution = (Screen.DisplayWidth, Screen.DisplayHeight);
        OnDisplayChanged += ScaleAnew;
    }

    public override void UnInit() {
        OnDisplayChanged -= ScaleAnew;
        Seen.Value = null;
        OnCameraMaskReset.Tell();                       // the next camera sees everybody, and so do their shadows
        m_kPostEffect?.UnInit();
        m_kRenderTexture?.UnInit();
        // It outlives the scripts, which may end behind a window that hides the world.
        if (before.Camera is { } camera && camera.Alive())
            (camera.Enabled, camera.Layers, camera.PostProcessing, camera.Shadows, camera.Smooth) =
                (before.Enabled, before.Layers, before.PostProcessing, before.Shadows, before.Smooth);
        (m_kPostEffect, m_kRenderTexture, m_kMainCamera, m_kUICamera, before) = (null, null, null, null, default);
    }

    // ---- how often ----

    public void SetVSyncCount(int count) => Gpu.VerticalSync = count;

    public void SetFrameTime(int frames) => (Gpu.VerticalSync, App.FrameRate) = (0, frames);

    public void SetRenderFPS(int interval) { }

    // ---- how large ----

    /// <summary>The picture grows or shrinks to this size against the window, within a second; the first call sets it at once.</summary>
    public void SetTargetRenderScale(float target) {
        m_fRawTargetRenderScale = target;
        m_fTargetRenderScale = Math.Clamp(target, LowestScale, HighestScale);
        if (m_bIsFirstTimeSet) {
            m_fStartRenderScale = m_fTargetRenderScale;
            ApplyRenderScaleDirect(m_fTargetRenderScale);
            m_bIsFirstTimeSet = false;
        } else (m_fStartRenderScale, m_fInterpolateStartTime) = (GetCurrentRenderScale(), Time.Game);
    }

    public float GetCurrentRenderScale() => RenderPipeline.Current.Scale;

    public void UpdateRenderScaleInterpolation() {
        if (m_fInterpolateStartTime is not { } began) return;
        float t = Math.Max(0, (float)(Time.Game - began) / INTERPOLATE_DURATION);
        if (t >= 1) m_fInterpolateStartTime = null;
        ApplyRenderScaleDirect(t >= 1 ? m_fTargetRenderScale : m_fStartRenderScale + t * (m_fTargetRenderScale - m_fStartRenderScale));
    }

    /// <summary>The size of the picture against the window, in spite of its name.</summary>
    public void SetTextureLevel(float level) => ApplyRenderScaleDirect(level);

    /// <summary>Phones only: the height of the picture, never more than the display has.</summary>
    public void SetResolution(int type, int height, float fhd, bool autoChange) {
        if (!App.Device.IsPhone) return;
        m_iNowResolutionType = type;
        int longSide = Math.Max(m_kResolution.width, m_kResolution.height), shortSide = Math.Min(m_kResolution.width, m_kResolution.height);
        if (shortSide == 0) return;
        int chosen = Math.Clamp(height, 1, shortSide);
        Screen.SetSize((int)((float)chosen / shortSide * longSide), chosen, true);
    }

    // ---- what is shown ----

    public void ClosePostProcess(bool b) { if (m_kMainCamera.Alive()) m_kMainCamera.PostProcessing = b; }

    public void CloseShowdown(bool b) { if (m_kMainCamera.Alive()) m_kMainCamera.Shadows = b; }

    public void ShowMainLightShadow(bool b) => CloseShowdown(b);

    public void CloseMainCamera(bool b) { if (m_kMainCamera.Alive() && m_kUICamera.Alive()) m_kMainCamera.Enabled = !b; }

    public void SetModelCamera(Camera? camera) => SetAntiAliasing(true);

    public void SetAntiAliasing(bool enabled) { if (m_kMainCamera.Alive()) m_kMainCamera.Smooth = enabled; }

    public void SetMainLightShodowResolution(int size) { }

    /// <summary>Given, and says no size: shadows that look real need depth. Their size is <see cref="RenderPipeline.ShadowSize"/>.</summary>
    public void SetRealShadowSize(int size) => RenderPipeline.Current.NeedsDepth = true;

    public void ShowDepthAndColor(bool b) => (RenderPipeline.Current.NeedsDepth, RenderPipeline.Current.NeedsColour) = (b, b);

    public void SetObstructedOutline(bool b) => m_kPostEffect?.SetObstructedOutLine(b);

    /// <summary>Gives the layers that the camera saw before.</summary>
    public int HideUnitsExceptPlayer() {
        if (!m_kMainCamera.Alive()) return 0;
        int layers = m_kMainCamera.Layers.Bits;
        m_kMainCamera.Layers = layers & ~s_iHideUnitLayersMask;
        Seen.Value = m_kMainCamera.Layers.Bits;
        OnCameraMaskChange.Tell(m_kMainCamera.Layers.Bits);
        return layers;
    }

    public void SetMainCameraMask(int mask, bool reset) {
        if (!m_kMainCamera.Alive()) return;
        m_kMainCamera.Layers = mask;
        Seen.Value = reset ? null : mask;
        if (reset) OnCameraMaskReset.Tell();
        else OnCameraMaskChange.Tell(mask);
    }

    // ---- wishes that the engine has no use for: they are kept for those who ask ----

    public int Upscaling { get; private set; }
    public (bool Active, int MemoryBudget, int MaxLevelReduction, int MaxRenderersPerFrame, int MaxFileIORequests) StreamingMipmaps { get; private set; }

    public void SetFSRType(int type) => Upscaling = type;

    public void SetStreamingMipmaps(bool active, int memoryBudget, int maxLevelReduction, int maxRenderersPerFrame, int maxFileIORequests) =>
        StreamingMipmaps = (active, memoryBudget, maxLevelReduction, maxRenderersPerFrame, maxFileIORequests);

    public void Test() => StreamingMipmaps = StreamingMipmaps with { Active = true };

    public void SetShaderLOD(int level) => ShaderDetail = Math.Max(level, 300);

    void ScaleAnew() { if (!m_bIsFirstTimeSet) SetTargetRenderScale(m_fRawTargetRenderScale); }

    static void ApplyRenderScaleDirect(float scale) => RenderPipeline.Current.Scale = Math.Max(scale, LeastRenderScale);
}
