namespace TqSceneSpace;

/// <summary>A region of the coarse graph: its sample cell, and the neighbours that one can walk to from there.</summary>
/// <remarks>The sample's offset in bits 0 to 15, whether there is one in bit 16, one bit for each neighbour in 24 to 31.</remarks>
internal struct BlockSampleData {
    private const uint VALID_BIT = 1 << 16;
    private const int ADJ_OFFSET = 24;

    private uint m_data;

    public BlockSampleData(int offsetX, int offsetY) => m_data = (uint)offsetX | (uint)offsetY << 8 | VALID_BIT;

    public readonly int PointOffsetX => (int)(m_data & 0xFF);
    public readonly int PointOffsetY => (int)(m_data >> 8 & 0xFF);
    public readonly bool IsValid => (m_data & VALID_BIT) != 0;

    public readonly bool IsAdj(int siblingIdx) => (m_data >> ADJ_OFFSET + siblingIdx & 1) != 0;
    public void SetAdj(int siblingIdx) => m_data |= 1u << ADJ_OFFSET + siblingIdx;
}
