namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>A range of addresses, without its end. The empty one also says that an allocation failed. Blocks are told apart by where they begin.</summary>
public readonly struct HeapBlock(ulong begin, ulong end) : IComparable<HeapBlock>, IEquatable<HeapBlock> {
    readonly ulong m_Begin = begin, m_End = end;

    public ulong begin => m_Begin;
    public ulong end => m_End;
    public ulong Length => m_End - m_Begin;
    public bool Empty => m_Begin == m_End;

    public static HeapBlock OfSize(ulong begin, ulong size) => new(begin, begin + size);

    public int CompareTo(HeapBlock other) => m_Begin.CompareTo(other.m_Begin);
    public bool Equals(HeapBlock other) => m_Begin == other.m_Begin;
    public override bool Equals(object? obj) => obj is HeapBlock other && Equals(other);
    public override int GetHashCode() => m_Begin.GetHashCode();
    public override string ToString() => $"[{m_Begin}, {m_End})";
}
