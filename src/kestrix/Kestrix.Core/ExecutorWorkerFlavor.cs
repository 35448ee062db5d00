namespace Kestrix.Core;

/// <summary>Selects one of the runtime's threads.</summary>
public enum ExecutorWorkerFlavor {
    /// <summary>Everything that reads sockets.</summary>
    NetworkRecv,

    /// <summary>Everything that writes to sockets, and the KCP protocol.</summary>
    NetworkSend,

    /// <summary>Only there when asked for at the start.</summary>
    Journal,

    /// <summary>Encodes outgoing frames.</summary>
    Worker,
}
