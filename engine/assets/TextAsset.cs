using System.Text;

namespace Engine.Assets;

/// <summary>A file as it is: a text, or plain bytes.</summary>
public sealed class TextAsset : Asset {
    string? text;

    internal TextAsset(byte[] bytes) => Bytes = bytes;

    /// <summary>The content as UTF-8 text, without a byte order mark.</summary>
    public string Text => text ??= Encoding.UTF8.GetString(Bytes.AsSpan().StartsWith(Encoding.UTF8.Preamble) ? Bytes.AsSpan(3) : Bytes);

    /// <summary>The content as it is.</summary>
    public byte[] Bytes { get; }
}
