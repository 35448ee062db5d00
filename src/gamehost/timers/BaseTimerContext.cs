namespace Kestrix.GameHost;

/// <summary>
/// A timer with data that goes along when its entity moves to another server. A game derives a class for each kind; it needs a constructor
/// without parameters, and a name that no other kind has.
/// </summary>
public abstract class BaseTimerContext : ITimerContext {
    public static readonly DateTime UnixEpoch = DateTime.UnixEpoch;

    /// <summary>Unique within the entity.</summary>
    public ulong ContextId { get; set; }

    /// <summary>The entity's timer that fires next for it.</summary>
    public ulong TimerId { get; set; }

    /// <summary>When it is due, in universal time.</summary>
    public DateTime NextTime { get; set; }

    public bool Repeat { get; set; }

    /// <summary>In milliseconds.</summary>
    public ulong Delay { get; set; }

    public abstract byte[]? Serialize();

    public abstract void Deserialize(byte[]? data);

    public virtual void OnTimer() => throw new NotImplementedException($"{GetType().Name} has no {nameof(OnTimer)}");
}
