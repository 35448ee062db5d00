namespace Client.Hud;

/// <summary>Names something on a map; in the order in which they are drawn.</summary>
public struct MapObj : IEquatable<MapObj>, IComparable<MapObj> {
    public MapObjType m_eType;
    public ulong m_iId;

    public readonly bool Equals(MapObj other) => m_eType == other.m_eType && m_iId == other.m_iId;
    public readonly int CompareTo(MapObj other) => m_eType != other.m_eType ? m_eType.CompareTo(other.m_eType) : m_iId.CompareTo(other.m_iId);
    public override readonly bool Equals(object? obj) => obj is MapObj other && Equals(other);
    public override readonly int GetHashCode() => HashCode.Combine(m_eType, m_iId);
}
