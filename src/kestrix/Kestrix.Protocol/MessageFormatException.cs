namespace Kestrix.Protocol;

/// <summary>Received bytes are not a message.</summary>
public sealed class MessageFormatException(string message) : FormatException(message);
