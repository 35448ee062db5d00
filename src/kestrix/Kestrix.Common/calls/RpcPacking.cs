using System.Text;
using Kestrix.Core;
using Kestrix.Protocol;
using MessagePack;

namespace Kestrix.Common;

public static partial class Utils {
    /// <summary>Writes the arguments one after the other, each by the type that it has now.</summary>
    public static void PackVarRpcParameters(ref MessagePackWriter writer, object?[] args) {
        foreach (object? arg in args) MessagePackSerializer.SerializeExt(arg?.GetType() ?? typeof(object), ref writer, arg);
    }

    internal static byte[] PackRpcParameters(object?[] args) {
        MessagePackWriter writer = GlobalMessagePackWriter.BuildGlobalMessagePackWriter();
        PackVarRpcParameters(ref writer, args);
        return GlobalMessagePackWriter.GetGlobalMessagePackWriterSpan(ref writer).ToArray();
    }

    /// <summary>A call from server to server. Its receiver drops what is meant for a proxy.</summary>
    public static ForwardEntityMessage CreateForwardEntityMessage(bool isProxy, string name, params object?[] args) {
        MessagePackWriter writer = GlobalMessagePackWriter.BuildGlobalMessagePackWriter();
        writer.WriteRaw(isProxy ? "\u0001"u8 : "\0"u8);
        PackVarRpcParameters(ref writer, args);
        return new ForwardEntityMessage {
            Parameters = ByteString.CopyFrom(GlobalMessagePackWriter.GetGlobalMessagePackWriterSpan(ref writer)),
            MethodName = ByteString.CopyFrom(Encoding.UTF8.GetBytes(name)),
        };
    }
}
