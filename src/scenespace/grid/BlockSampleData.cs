namespace TqSceneSpace;

/// <summary>A region of the coarse graph: its sample cell, and the neighbours that one can walk to from there.</summary>
/// <remarks>The sample's offset in bits 0 to 15, whether there is one in bit 16, one bit for each neighbour in 24 to 31.</remarks>
internal struct BlockSampleData {
    private const uint VALID_BIT = 1 << 16;
    private const int ADJ_OFFSET = 24;

    private uint m_data;

    public BlockSampleData(int offsetX, int offsetY) => m_data = (uint)offsetX | (uint)offsetY << 8 | VALID_BIT;

    public int PointOffsetX {
        readonly get => (byte)m_data;
        set => m_data = m_data & ~0xFFu | (byte)value;
    }

    public int PointOffsetY {
        readonly get => (byte)(m_data >> 8);
        set => m_data = m_data & ~0xFF00u | (uint)(byte)value << 8;
    }

    public bool IsValid {
        readonly get => (m_data & VALID_BIT) != 0;
        set => m_data = value ? m_data | VALID_BIT : m_data & ~VALID_BIT;
    }

    public byte AdjInfo {
        readonly get => (byte)(m_data >> ADJ_OFFSET);
        set => m_data = m_data & (1u << ADJ_OFFSET) - 1 | (uint)value << ADJ_OFFSET;
    }

    public readonly bool IsAdj(int siblingIdx) => (AdjInfo >> siblingIdx & 1) != 0;

    public void SetAdj(int siblingIdx, bool bAdj) =>
        AdjInfo = (byte)(bAdj ? AdjInfo | 1 << siblingIdx : AdjInfo & ~(1 << siblingIdx));
}
