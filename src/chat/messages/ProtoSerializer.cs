using System.Diagnostics.CodeAnalysis;
using Google.Protobuf;

namespace Client.Chat;

/// <summary>Messages of the chat as bytes.</summary>
public static class ProtoSerializer {
    public static byte[] Encode(IMessage message) => message.ToByteArray();

    /// <summary>No bytes give no message; broken ones throw.</summary>
    [return: NotNullIfNotNull(nameof(bytes))]
    public static T? Decode<T>(byte[]? bytes) where T : class, IMessage<T>, new() => bytes == null ? null : Parser<T>.Instance.ParseFrom(bytes);

    static class Parser<T> where T : class, IMessage<T>, new() {
        public static readonly MessageParser<T> Instance = new(static () => new T());
    }
}
