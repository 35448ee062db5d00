using Engine;
using Engine.Cameras;
using Engine.Motion;

namespace Client.Stage;

/// <summary>Covers the picture with the overlay of the cutscene's camera; the clips ease it in and out.</summary>
[Stored]
public sealed class TL_TrackEffect : TimelineTrack {
    protected override TimelineBehaviour CreateMixer(TimelineDirector director, int clipCount) => new TL_MixerEffect();

    sealed class TL_MixerEffect : TimelineBehaviour {
        VirtualCamera? own, led;

        protected override void OnFrame(float delta, EngineObject? target) {
            float alpha = 0;
            foreach (var input in Inputs)
                if (input.Weight > 0 && input.Clip is TL_ClipEffect { m_uEffectType: TL_ClipEffect.EffectType.PureColor })
                    alpha = input.Weight;
            led = TL_Utility.FindTimelineCamera(Director, ref own);
            led.OverlayAlpha = alpha;
        }

        // However it ends, nothing stays black.
        protected override void OnDestroyed() { if (led.Alive()) led.OverlayAlpha = 0; }
    }
}
