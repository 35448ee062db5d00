namespace Engine.Motion;

/// <summary>Plays one clip.</summary>
public sealed class ClipPlayer : MotionSource {
    PlayTime played;

    /// <summary>Without a clip it counts as none.</summary>
    public ClipPlayer(MotionClip? clip) => Clip = clip;

    /// <summary>What it plays.</summary>
    public MotionClip? Clip { get; }

    /// <inheritdoc/>
    public override double Time { get => played.Seconds; set => played.Seconds = value; }

    /// <inheritdoc/>
    public override float Duration => Clip.Alive() ? Clip.Duration : 0;

    internal override void Play(double delta, float weight, PoseRound round) {
        if (!Clip.Alive()) return;
        played.Advance(Clip, delta * Speed, round);
        round.Add(Clip, played.Seconds, weight);
    }
}
