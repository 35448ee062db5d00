/*
 * Creates an empty message and merges the bytes into it. The abstract base lets callers such as a
 * method table parse without knowing the class; its ParseFrom reaches the typed one through Parse.
 */
namespace Kestrix.Protocol;

/// <summary>Makes messages of one class from bytes.</summary>
public abstract class MessageParser {
    public IMessage ParseFrom(ReadOnlySpan<byte> data) => Parse(data);

    private protected abstract IMessage Parse(ReadOnlySpan<byte> data);
}

public sealed class MessageParser<T>(Func<T> create) : MessageParser where T : class, IMessage<T> {
    /// <summary>
    /// Hides the base method to return T without a cast; both ways give the same result.
    /// </summary>
    public new T ParseFrom(ReadOnlySpan<byte> data) {
        T message = create();
        var input = new CodedInput(data);
        message.MergeFrom(ref input);
        return message;
    }

    public T ParseFrom(byte[] data, int offset, int length) => ParseFrom(new ReadOnlySpan<byte>(data, offset, length));

    public T ParseFrom(ByteString data) => ParseFrom(data.Span);

    public T ParseFrom(Stream data) {
        using var all = new MemoryStream();
        data.CopyTo(all);
        // The stream's buffer may be longer than its content, so it is cut to Length; spare bytes
        // would be read as fields.
        return ParseFrom(all.GetBuffer().AsSpan(0, (int)all.Length));
    }

    private protected override IMessage Parse(ReadOnlySpan<byte> data) => ParseFrom(data);
}
