using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace Client.Stage;

/// <summary>Shows a blurred still of the game in a raw image, from the moment when it is switched on.</summary>
public sealed partial class UICaptureBlur : Component {
    [Stored] public bool USE_CAPTURE_BLUR = true;
    /// <summary>The rest of the interface is in the picture, too.</summary>
    [Stored] public bool IsInCludeUI;
    [Stored] public float BlurSize = 1;
    [Stored] public RawImage? m_kTargetRawImage;

    Canvas? m_Canvas;
    RenderTexture? picture;
    bool hidesCanvas;

    protected override void OnEnabled() {
        if (!USE_CAPTURE_BLUR) return;
        m_kTargetRawImage ??= SceneObject.Get<RawImage>();
        if (m_kTargetRawImage.Alive()) m_kTargetRawImage.Enabled = m_kTargetRawImage.Texture != null;       // no white sheet until the still is there
        // All of the interface, but not this panel.
        if (IsInCludeUI && (m_Canvas = SceneObject.GetAbove<Canvas>()) is { } canvas) (canvas.Enabled, hidesCanvas) = (false, true);
        CaptureBlurManager.Instance.DrawCurrentFrame(BlurSize, IsInCludeUI, Show);
    }

    protected override void OnDisabled() {
        ShowCanvas();
        if (!USE_CAPTURE_BLUR || CaptureBlurManager.IsDestroy()) return;
        CaptureBlurManager.Instance.Cancel(Show);
        if (m_kTargetRawImage.Alive()) m_kTargetRawImage.Texture = null;
        CaptureBlurManager.Instance.ReleaseRT(picture);
        picture = null;
    }

    void Show(RenderTexture? taken) {
        ShowCanvas();
        picture = taken;
        if (taken != null && m_kTargetRawImage.Alive()) (m_kTargetRawImage.Texture, m_kTargetRawImage.Enabled) = (taken, true);
    }

    void ShowCanvas() {
        if (hidesCanvas && m_Canvas.Alive()) m_Canvas.Enabled = true;
        hidesCanvas = false;
    }
}
