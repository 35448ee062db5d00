namespace Engine.Cameras;

/// <summary>A camera in the picture of the brain, laid over those below it with a rising share.</summary>
sealed class CameraLayer(VirtualCamera camera) {
    bool isLost, isKnown;
    CameraView view;

    public VirtualCamera Camera => camera;
    public float Share = 1;
    public BlendStyle Style;
    public Curve? Curve;
    public float Seconds, Passed;

    /// <summary>True when it covers all below it for good.</summary>
    public bool Advance(float delta) {
        Passed += delta;
        bool isOver = Passed >= Seconds - 1e-5f;
        Share = isOver ? 1 : CameraBlend.Share(Style, Curve, Passed / Seconds);
        return isOver;
    }

    /// <summary>It shows what it showed last: its camera begins anew above it, maybe with other settings.</summary>
    public void Stay() => isLost = true;

    /// <summary>What it shows now. A camera that is gone stays as it was last; false when it was never seen.</summary>
    public bool Look(out CameraView now) {
        isLost |= !camera.Alive() || !camera.EnabledInTree;
        if (!isLost) (view, isKnown) = (camera.WorkOut(), true);
        now = view;
        return isKnown;
    }
}
