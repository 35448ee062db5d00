namespace Client.Navigation;

/// <summary>A further layer of a cell in a map of the old form.</summary>
public struct OtherLayerData {
    public byte m_iLayerIndex, m_iGridLevel;
    public int m_iMeshY;
    public bool m_bWalkable;
}
