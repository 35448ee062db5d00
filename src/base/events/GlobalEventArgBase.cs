namespace GlobalEvent;

/// <summary>
/// What an event carries. Arguments are pooled and not cleared: a sender refills one through the
/// Init that fits its payload.
/// </summary>
public abstract class GlobalEventArgBase {
    /// <summary>The id of the event that this argument belongs to.</summary>
    public abstract int EventType { get; }

    public virtual void Init() { }

    public virtual void Init<T1>(T1 value) { }

    public virtual void Init<T1, T2>(T1 first, T2 second) { }

    public virtual void Init<T1, T2, T3>(T1 first, T2 second, T3 third) { }
}
