using Engine.Graphics;
using Engine.Scenes;

namespace Engine.Cameras;

/// <summary>Gives the camera beside it the picture of the live virtual camera, or a blend of several.</summary>
public sealed partial class CameraBrain : Component {
    static readonly List<CameraBrain> enabled = [];

    readonly List<CameraLayer> layers = [];             // from the bottom up; the last is live
    readonly List<(VirtualCamera Camera, float Share)> shown = [];
    readonly List<(CameraView View, float Share)> views = [];
    VirtualCamera? live;
    int steppedFrame = -1;

    /// <summary>For all changes without one of their own.</summary>
    [Stored] public CameraBlend DefaultBlend { get; set; } = new();
    /// <summary>The first for exactly this pair counts.</summary>
    [Stored] public List<CameraBlend> Blends { get; set; } = [];

    /// <summary>The one that is shown, or on its way in.</summary>
    public VirtualCamera? Live => live.Alive() ? live : null;

    /// <summary>
    /// Works out the picture and gives it to the camera. Call it after everything that moves cameras and targets;
    /// when nobody has by the end of the late updates, the brain does it itself.
    /// </summary>
    public void Step() {
        MainThread.Check();
        float delta = steppedFrame == Time.Frame ? 0 : Time.Delta;
        steppedFrame = Time.Frame;
        Choose();
        for (int i = layers.Count - 1; i >= 0; i--)
            if (layers[i].Advance(delta)) { layers.RemoveRange(0, i); break; }
        live = shown.Count > 0 ? shown[^1].Camera : layers.Count > 0 ? layers[^1].Camera : null;
        Collect();
        shown.Clear();
        if (views.Count > 0) Give();
    }

    /// <summary>For timelines: lays a camera over the picture of the next step, whatever the priorities are. Call it anew before each step.</summary>
    public void Show(VirtualCamera camera, float share = 1) {
        MainThread.Check();
        if (camera.Alive() && share > 0) shown.Add((camera, Math.Min(share, 1)));
    }

    internal static void StepAll() {
        for (int i = 0; i < enabled.Count; i++) if (enabled[i].steppedFrame != Time.Frame) enabled[i].Step();
    }

    /// <summary>The overlays of the cameras in the picture, each with its share.</summary>
    internal static void Cover(Camera camera) {
        foreach (var brain in enabled) {
            if (brain.SceneObject != camera.SceneObject) continue;
            float above = 1;                            // what the later ones leave of it
            for (int i = brain.views.Count - 1; i >= 0; i--) {
                var (view, share) = brain.views[i];
                float alpha = view.Alpha * (i == 0 ? above : above * share);
                if (alpha > 0)
                    camera.Cover(view.Image.Alive() ? view.Image : null, view.Colour with { A = view.Colour.A * Math.Min(alpha, 1) }, new(0, 0, 1, 1));
                above *= 1 - share;
            }
        }
    }

    internal static void Forget() => enabled.Clear();

    /// <inheritdoc/>
    protected override void OnEnabled() => enabled.Add(this);

    /// <inheritdoc/>
    protected override void OnDisabled() {
        enabled.Remove(this);
        layers.Clear();
        views.Clear();
        live = null;
    }

    void Choose() {
        var next = VirtualCamera.Highest;
        if (next == null) { layers.Clear(); return; }
        if (layers.Count > 0 && layers[^1].Camera == next) return;
        var layer = new CameraLayer(next);
        if (layers.Count > 0) {
            var blend = BlendOf(layers[^1].Camera, next);
            (layer.Style, layer.Curve, layer.Seconds) = (blend.Style, blend.Curve, blend.Style == BlendStyle.Cut ? 0 : blend.Seconds);
        }
        foreach (var older in layers) if (older.Camera == next) older.Stay();
        layers.Add(layer);
    }

    CameraBlend BlendOf(VirtualCamera from, VirtualCamera to) {
        foreach (var blend in Blends) if (blend.From == from && blend.To == to) return blend;
        return DefaultBlend;
    }

    // Only cameras that take part are worked out.
    void Collect() {
        views.Clear();
        int first = shown.FindLastIndex(static s => s.Share >= 1);
        if (first < 0) foreach (var layer in layers) if (layer.Look(out var view)) views.Add((view, layer.Share));
        for (int i = Math.Max(0, first); i < shown.Count; i++) if (shown[i].Camera.Alive()) views.Add((shown[i].Camera.WorkOut(), shown[i].Share));
    }

    void Give() {
        var picture = views[0].View;
        for (int i = 1; i < views.Count; i++) picture = picture.Mix(views[i].View, views[i].Share);
        Transform.SetPose(picture.Position, picture.Rotation);
        if (SceneObject.Get<Camera>() is { } camera) (camera.FieldOfView, camera.Near, camera.Far) = (picture.FieldOfView, picture.Near, picture.Far);
    }
}
