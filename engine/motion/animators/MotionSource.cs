namespace Engine.Motion;

/// <summary>Says what an animator shows: a clip, several mixed, or the states of a controller. A destroyed one counts as none.</summary>
public abstract class MotionSource : EngineObject {
    private protected MotionSource() { }

    /// <summary>Seconds that it has played; they run on past the end of a clip. Setting them is a jump: no event in between is called.</summary>
    public abstract double Time { get; set; }

    /// <summary>A factor; 0 holds the picture. Those of mixers and the animator count too.</summary>
    public float Speed { get; set => field = Calc.Finite(value, field); } = 1;

    /// <summary>Seconds of the clip it plays, 0 for none.</summary>
    public virtual float Duration => 0;

    /// <summary>Moves on, and adds what it shows with its share.</summary>
    internal abstract void Play(double delta, float weight, PoseRound round);

    /// <summary>Whether another source is this one or feeds it.</summary>
    internal virtual bool Contains(MotionSource other) => other == this;

    internal override void End() => IsGone = true;
}
