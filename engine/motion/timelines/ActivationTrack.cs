namespace Engine.Motion;

/// <summary>Its target is active exactly while a clip runs.</summary>
[Stored]
public sealed class ActivationTrack : TimelineTrack {
    /// <inheritdoc/>
    protected override TimelineBehaviour CreateMixer(TimelineDirector director, int clipCount) => new Mixer();

    sealed class Mixer : TimelineBehaviour {
        protected override void OnFrame(float delta, EngineObject? target) {
            if (target.Object() is { } o) o.Active = Array.Exists(Inputs, static i => i.IsInside);
        }
    }
}
