using Kestrix.Core;
using Kestrix.Protocol;

namespace Kestrix.Rpc;

public static class ByteStringExtension {
    /// <summary>Lower-case hexadecimal text, to print ids.</summary>
    public static string ToHexStr(this ByteString bytes) => IdManager.ToHexStringLower(bytes.Span);
}
