namespace Engine;

/// <summary>What a routine may yield. It holds no state of the one who waits: yield one object as often as you like.</summary>
public abstract class Wait {
    /// <summary>Asked once a frame, with the seconds since the yield.</summary>
    public abstract bool IsOver(double gameTime, double realTime);

    /// <summary>Waits for seconds of game time.</summary>
    public static Wait Seconds(float seconds) => new GameWait(seconds);

    /// <summary>Waits for seconds of real time.</summary>
    public static Wait RealSeconds(float seconds) => new RealWait(seconds);

    /// <summary>Waits until this frame is drawn.</summary>
    public static Wait EndOfFrame { get; } = new EndWait();

    sealed class GameWait(float seconds) : Wait { public override bool IsOver(double gameTime, double realTime) => gameTime >= seconds; }

    sealed class RealWait(float seconds) : Wait { public override bool IsOver(double gameTime, double realTime) => realTime >= seconds; }

    sealed class EndWait : Wait { public override bool IsOver(double gameTime, double realTime) => true; }
}
