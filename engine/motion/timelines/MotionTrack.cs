namespace Engine.Motion;

/// <summary>
/// Poses an animator with motion clips, each the content of a clip. What their weights lack to 1 comes from the animator's source,
/// or else from the resting pose.
/// </summary>
[Stored]
public sealed class MotionTrack : TimelineTrack {
    /// <inheritdoc/>
    protected override TimelineBehaviour CreateMixer(TimelineDirector director, int clipCount) => new Mixer(clipCount);

    sealed class Mixer(int clipCount) : TimelineBehaviour {
        readonly PlayTime[] played = new PlayTime[clipCount];

        protected override void OnFrame(float delta, EngineObject? target) {
            for (int i = 0; i < played.Length; i++) {
                double from = Math.Max(0, Director.StepFrom - Inputs[i].Clip!.Start);
                if (Math.Abs(played[i].Seconds - from) > 1e-6) played[i].Seconds = from;       // it was entered anew, or the time has jumped
            }
            Pose(target);
        }

        // The animator itself goes on meanwhile.
        internal override void Hold(EngineObject? target) => Pose(target);

        void Pose(EngineObject? target) {
            if (target.Part<Animator>() is not { } animator) return;
            float most = 0;
            foreach (var input in Inputs) most = Math.Max(most, input.Weight);
            if (most <= 0) return;
            var round = MotionPart.Round;
            round.Begin(animator, 0);
            if (most < 0.999f) animator.Source?.Play(0, 1, round);          // each clip may move other transforms
            int layer = round.Parts.Count > 0 ? round.LastLayer + 1 : 0;
            for (int i = 0; i < Inputs.Length; i++) {
                if (!Inputs[i].IsInside || Inputs[i].Clip!.Content is not MotionClip clip || !clip.Alive()) continue;
                played[i].Advance(clip, Inputs[i].LocalTime - played[i].Seconds, round, Inputs[i].Weight > 0);
                if (Inputs[i].Weight > 0) round.Add(clip, Inputs[i].LocalTime, Inputs[i].Weight, layer);
            }
            animator.ShowRound();
        }
    }
}
