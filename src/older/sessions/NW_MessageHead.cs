namespace Client.Older;

/// <summary>What stands before each message of <see cref="NW_ConnectSession"/>: its size with this head, and its kind.</summary>
public sealed class NW_MessageHead {
    public static readonly int MsgHeadSize = 8;

    public uint m_usSize, m_uiMsgTypeID;

    public NW_MessageHead() { }
    public NW_MessageHead(uint msgTypeID, uint size) => (m_uiMsgTypeID, m_usSize) = (msgTypeID, size);

    public void Encode(BinaryWriter kWriter) {
        kWriter.Write(m_usSize);
        kWriter.Write(m_uiMsgTypeID);
    }

    public void Decode(BinaryReader kReader) => (m_usSize, m_uiMsgTypeID) = (kReader.ReadUInt32(), kReader.ReadUInt32());
}
