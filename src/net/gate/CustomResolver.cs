/*
 * Picks the formatter that MessagePack uses for a type: the cast succeeds where the push formatter
 * serves that type, otherwise the standard resolver answers.
 */
using MessagePack;
using MessagePack.Formatters;
using MessagePack.Resolvers;

namespace Client.Net;

/// <summary>The standard forms, and that of pushed messages.</summary>
public sealed class CustomResolver : IFormatterResolver {
    static readonly PushMessageToClientNotifyArrayFormatter pushes = new();

    public static CustomResolver Instance { get; } = new();

    public IMessagePackFormatter<T>? GetFormatter<T>() => pushes as IMessagePackFormatter<T> ?? StandardResolver.Instance.GetFormatter<T>();
}
