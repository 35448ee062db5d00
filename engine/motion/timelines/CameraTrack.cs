using Engine.Cameras;

namespace Engine.Motion;

/// <summary>
/// Shows virtual cameras, each the target of a clip. Where clips overlap, one goes over into the other. Without a target it uses the brain
/// of the main camera.
/// </summary>
[Stored]
public sealed class CameraTrack : TimelineTrack {
    /// <inheritdoc/>
    protected override TimelineBehaviour CreateMixer(TimelineDirector director, int clipCount) => new Mixer();

    sealed class Mixer : TimelineBehaviour {
        readonly List<(VirtualCamera Camera, float Weight, double Start)> shown = [];

        protected override void OnFrame(float delta, EngineObject? target) => Show(target);

        internal override void Hold(EngineObject? target) => Show(target);

        void Show(EngineObject? target) {
            if ((target.Part<CameraBrain>() ?? Graphics.Camera.Main?.SceneObject.Get<CameraBrain>()) is not { } brain) return;
            shown.Clear();
            float left = 1;                             // of the picture, for those that lie below
            foreach (var input in Inputs) {
                if (input.Weight <= 0 || Director.GetTarget(input.Clip!.Target).Part<VirtualCamera>() is not { } camera) continue;
                int at = shown.Count;
                while (at > 0 && shown[at - 1].Start > input.Clip.Start) at--;
                shown.Insert(at, (camera, input.Weight, input.Clip.Start));
                left -= input.Weight;
            }
            // Each covers what is below it by its share of what it leaves visible.
            foreach (var (camera, weight, _) in shown) {
                left += weight;
                float share = weight / left;
                brain.Show(camera, share > 0.999f ? 1 : share);
            }
        }
    }
}
