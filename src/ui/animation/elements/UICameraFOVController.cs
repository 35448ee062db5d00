using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace UIAnimation;

/// <summary>While it is enabled, the camera of the interface sees as wide as it says. Of several the youngest counts.</summary>
public sealed partial class UICameraFOVController : Component {
    static readonly List<UICameraFOVController> holders = [];           // the youngest last

    Camera? currentUICamera;
    float cacheFOV;                                     // what the camera has by itself

    /// <summary>None: the main camera counts.</summary>
    [Stored] public Canvas? canvas;
    [Stored] public float targetFOV = 60;

    /// <summary>Holds this camera, and lets go of the one before.</summary>
    public void SetCameraFOV(Camera? camera) {
        if (camera == currentUICamera) return;
        LetGo();
        if (!camera.Alive()) return;
        currentUICamera = camera;
        cacheFOV = holders.FindLast(other => other.currentUICamera == camera)?.cacheFOV ?? camera.FieldOfView;
        holders.Add(this);
        camera.FieldOfView = targetFOV;
    }

    void LetGo() {
        holders.Remove(this);
        if (currentUICamera.Alive()) currentUICamera.FieldOfView = holders.FindLast(other => other.currentUICamera == currentUICamera)?.targetFOV ?? cacheFOV;
        currentUICamera = null;
    }

    void Follow() => SetCameraFOV(canvas.Alive() ? canvas.Camera : Camera.Main);

    protected override void OnEnabled() => Follow();
    protected override void OnUpdate() => Follow();
    protected override void OnDisabled() => SetCameraFOV(null);
}
