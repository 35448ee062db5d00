namespace Kestrix.Common;

/// <summary>Who may call a method. A call gets through when its own kind and the method's share a bit.</summary>
[Flags]
public enum RpcKind {
    /// <summary>A server entity's method, for servers.</summary>
    SERVER_ONLY = 2,

    /// <summary>A server entity's method, for its client.</summary>
    CLIENT_ONLY = 4,
    SERVER_CLIENT = SERVER_ONLY | CLIENT_ONLY,

    /// <summary>A client entity's method, for its server.</summary>
    CLIENT_STUB = 8,

    // The same over an entity channel.
    CHANNEL_SERVER_ONLY = 16,
    CHANNEL_CLIENT_ONLY = 32,
    CHANNEL_SERVER_CLIENT = CHANNEL_SERVER_ONLY | CHANNEL_CLIENT_ONLY,
    CHANNEL_CLIENT_STUB = 64,

    /// <summary>Receives pushes of micro services.</summary>
    SRV_PUSH_STUB = 128,

    /// <summary>Receives the reply of a service call that named it.</summary>
    SRV_REPLY_STUB = 256,
}

/// <summary>Lets peers call the method by its name.</summary>
[AttributeUsage(AttributeTargets.Method, Inherited = false)]
public sealed class RpcMethodAttribute(RpcKind kind) : Attribute {
    readonly RpcKind _kind = kind;

    public RpcKind RpcKind => _kind;
}

/// <summary>Says more about a parameter than its type does.</summary>
[AttributeUsage(AttributeTargets.Parameter)]
public class RpcParameterAttribute : Attribute {
    public virtual bool PreProcess(object? value) => true;
}

public sealed class IntArrayAttribute : RpcParameterAttribute;

public sealed class IntStringTableAttribute : RpcParameterAttribute;

/// <summary>The framework's rules were broken by the program itself.</summary>
public class KestrixFatalException(string message) : Exception(message);

/// <summary>Two callable methods of one entity share a name.</summary>
public sealed class RpcMethodConflictException(string message) : KestrixFatalException(message);
