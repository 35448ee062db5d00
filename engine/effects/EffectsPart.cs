using Engine.Scenes;

namespace Engine.Effects;

/// <summary>Moves particles and trails on, after everything that carries them has moved.</summary>
internal sealed class EffectsPart : EnginePart {
    public override void Start() => FrameLoop.AddOwn(FrameStage.LateUpdate, Step);

    public override void Stop() {
        ParticleEmitter.Forget();
        TrailRenderer.Forget();
    }

    static void Step() {
        ParticleEmitter.StepAll(Time.Delta);
        TrailRenderer.StepAll();
    }
}
