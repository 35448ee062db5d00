using Engine.Scenes;

namespace Engine.Cameras;

/// <summary>Steps the brains that nobody has stepped, and lays overlays over their pictures.</summary>
internal sealed class CameraPart : EnginePart {
    public override void Start() {
        FrameLoop.AddOwn(FrameStage.LateUpdate, CameraBrain.StepAll);
        Graphics.Camera.Drawing += CameraBrain.Cover;
    }

    public override void Stop() {
        CameraBrain.Forget();
        VirtualCamera.Forget();
    }
}
