namespace Client.Older;

/// <summary>What has arrived and isn't read yet. One thread fills it, another one reads.</summary>
public sealed class NW_TCPRecvBuffer {
    readonly Lock m_kLocker = new();
    byte[] m_cBuffer = [];
    int m_uiBufferHead, m_uiBufferTail;

    public void Init(int uiBuffSize) { lock (m_kLocker) (m_cBuffer, m_uiBufferHead, m_uiBufferTail) = (new byte[uiBuffSize], 0, 0); }

    /// <summary>False, and nothing is added, when it doesn't fit.</summary>
    public bool AppendData(byte[] data, int dataSize) {
        lock (m_kLocker) {
            if (dataSize > m_cBuffer.Length - m_uiBufferTail) return false;
            data.AsSpan(0, dataSize).CopyTo(m_cBuffer.AsSpan(m_uiBufferTail));
            m_uiBufferTail += dataSize;
            return true;
        }
    }

    /// <summary>Copies without taking; false when there is less.</summary>
    public bool GetData(byte[] data, int dataSize) {
        lock (m_kLocker) {
            if (dataSize > GetBuffValidSize()) return false;
            m_cBuffer.AsSpan(m_uiBufferHead, dataSize).CopyTo(data);
            return true;
        }
    }

    public bool PopData(int dataSize) {
        lock (m_kLocker) {
            if (dataSize > GetBuffValidSize()) return false;
            m_uiBufferHead += dataSize;
            return true;
        }
    }

    public bool PopData(byte[] data, int dataSize) { lock (m_kLocker) return GetData(data, dataSize) && PopData(dataSize); }

    public int GetBuffValidSize() => m_uiBufferTail - m_uiBufferHead;

    /// <summary>Makes room behind what isn't read yet.</summary>
    public void Regroup() {
        lock (m_kLocker) {
            m_cBuffer.AsSpan(m_uiBufferHead, GetBuffValidSize()).CopyTo(m_cBuffer);
            (m_uiBufferHead, m_uiBufferTail) = (0, GetBuffValidSize());
        }
    }
}
