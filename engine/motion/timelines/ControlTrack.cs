/*
 * Switches the target on and off with the clips and restarts the effects below it whenever a clip
 * is entered. OnFrame compares each input with the frame before and calls Begin on an entry. Begin
 * fills the two lists, which OnPause and OnPlay then use to hold and resume the same emitters and
 * directors.
 */
using Engine.Effects;
using Engine.Scenes;

namespace Engine.Motion;

/// <summary>Its target is active exactly while a clip runs. With each clip the emitters and directors in it play from their start.</summary>
[Stored]
public sealed class ControlTrack : TimelineTrack {
    /// <inheritdoc/>
    protected override TimelineBehaviour CreateMixer(TimelineDirector director, int clipCount) => new Mixer(clipCount);

    sealed class Mixer(int clipCount) : TimelineBehaviour {
        readonly List<ParticleEmitter> emitters = [];
        readonly List<TimelineDirector> directors = [];
        readonly bool[] wasInside = new bool[clipCount];

        protected override void OnFrame(float delta, EngineObject? target) {
            if (target.Object() is not { } o) return;
            bool isActive = false, isEntered = false;
            for (int i = 0; i < wasInside.Length; i++) {
                isActive |= Inputs[i].IsInside;
                // If one clip ends in the frame in which another begins, the target stays active,
                // yet this is set and everything restarts.
                isEntered |= Inputs[i].IsInside && !wasInside[i];
                wasInside[i] = Inputs[i].IsInside;
            }
            // Has to come before Begin, which passes over inactive objects.
            o.Active = isActive;
            if (isEntered) Begin(o);
        }

        void Begin(SceneObject o) {
            foreach (var emitter in o.GetAllBelow(includeInactive: false, emitters)) {
                // Those below are in the list themselves, so none is restarted twice.
                emitter.Stop(below: false, clear: true);
                emitter.Play(below: false);
            }
            // The director that runs this track may lie below the target and must not restart
            // itself.
            o.GetAllBelow(includeInactive: false, directors).RemoveAll(d => d == Director || !d.Timeline.Alive());
            foreach (var inner in directors) {
                inner.Stop();
                inner.Play();
            }
        }

        // Pausing the director holds them too; stopping it leaves them as they are.
        protected override void OnPause() {
            if (!Director.IsPaused) return;
            // The list dates from the last Begin, so some may have been destroyed since.
            foreach (var emitter in emitters) if (emitter.Alive()) emitter.Pause(below: false);
            foreach (var inner in directors) if (inner.Alive()) inner.Pause();
        }

        protected override void OnPlay() {
            foreach (var emitter in emitters) if (emitter.Alive()) emitter.Resume();
            foreach (var inner in directors) if (inner.Alive()) inner.Resume();
        }
    }
}
