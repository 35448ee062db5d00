namespace Client.Chat;

/// <summary>A result that waits for the scripts. Without a body it has no array.</summary>
public readonly record struct ClientContext(uint MsgID, int errorCode, ArraySegment<byte> Body);
