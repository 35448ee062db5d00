namespace Kestrix.Common.Micro;

/// <summary>How a service call ended.</summary>
public enum RpcStatus {
    SUCCESS,
    NO_CONNECTION,
    TIMEOUT,
}

/// <summary>Something that a caller attaches to its call; the framework only keeps it.</summary>
public class RequestContext;
