using MessagePack;

namespace Kestrix.Common;

/// <summary>The arguments of an outgoing call. They are written one after the other, without a header.</summary>
public interface IRpcArguments {
    void Write(ref MessagePackWriter writer);
}

public readonly record struct RpcArguments : IRpcArguments {
    public void Write(ref MessagePackWriter writer) { }
}

/// <summary>The first arguments of a call, and its last.</summary>
public readonly record struct RpcArguments<TFirst, TLast>(TFirst First, TLast Last) : IRpcArguments where TFirst : struct, IRpcArguments {
    public void Write(ref MessagePackWriter writer) {
        First.Write(ref writer);
        RpcArgument.Write(ref writer, Last);
    }
}

public static class RpcArgumentLists {
    /// <summary>The same arguments and one more.</summary>
    public static RpcArguments<TFirst, T> And<TFirst, T>(this TFirst first, T last) where TFirst : struct, IRpcArguments => new(first, last);
}
