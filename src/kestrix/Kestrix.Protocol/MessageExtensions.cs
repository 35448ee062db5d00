/*
 * Converts messages to bytes and back; ToByteArray allocates exactly CalculateSize bytes for
 * WriteTo to fill, while MergeFrom adds to what the message already holds.
 */
namespace Kestrix.Protocol;

public static class MessageExtensions {
    public static byte[] ToByteArray(this IMessage message) {
        var bytes = new byte[message.CalculateSize()];
        message.WriteTo(bytes);
        return bytes;
    }

    public static ByteString ToByteString(this IMessage message) => ByteString.CopyFrom(message.ToByteArray());

    public static void MergeFrom(this IMessage message, ReadOnlySpan<byte> data) {
        var input = new CodedInput(data);
        message.MergeFrom(ref input);
    }
}
