namespace Client.Net;

/// <summary>A game message that a service pushes.</summary>
public struct PushMessageToClientNotify {
    public int MsgId;
    public byte[]? MsgData;
}
