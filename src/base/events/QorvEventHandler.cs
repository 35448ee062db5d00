namespace GlobalEvent;

/// <summary>One registered callback.</summary>
public sealed class QorvEventHandler<T>(Action<T?> action) : IEventHandler {
    public readonly Action<T?> Action = action;

    /// <summary>False once it was removed while its list was running.</summary>
    public bool IsAlive = true;

    /// <summary>Its place in a list of handlers. A second list at the same time makes another.</summary>
    internal LinkedListNode<QorvEventHandler<T>>? Place;
}
