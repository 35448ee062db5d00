using System.Numerics;

namespace TqSceneSpace;

/// <summary>
/// The nodes of a path search by their walk position. One look-up answers what a closed set, a predecessor map and a score map
/// would answer apart: the nodes lie one behind the other in the order they were reached, and chains by cell lead to them.
/// </summary>
internal sealed class SearchNodeTable {
    /// <summary>The cost of an expanded node: no offer can be lower, and none of its waiting entries is.</summary>
    public const float CLOSED = float.NegativeInfinity;

    private const int NONE = -1;

    /// <summary>Spreads the rows of cells over the chains so that only cells far apart share one.</summary>
    private const int ROW_FACTOR = 392905;

    private Node[] m_kNodes = new Node[16];
    private int[] m_kFirstOfChain = new int[16];
    private int m_iCount;

    public struct Node {
        public ulong Code;

        /// <summary>The cost of the best way from the start.</summary>
        public float G;

        /// <summary>The number of steps of that way.</summary>
        public int Depth;

        public int CameFrom;
        public int NextOfChain;

        public readonly SimpleWalkPos Pos => new(Code);
    }

    public ref Node this[int index] => ref m_kNodes[index];

    public void EnsureCapacity(int capacity) {
        if (capacity > m_kNodes.Length) Grow(capacity);
    }

    /// <summary>The index of a node; one that was not reached before has the highest cost.</summary>
    public int FindOrAdd(SimpleWalkPos pos) {
        if (m_iCount == m_kNodes.Length) Grow(2 * m_kNodes.Length);
        ref int first = ref m_kFirstOfChain[ChainOf(pos)];
        for (int index = first - 1; index != NONE; index = m_kNodes[index].NextOfChain) {
            if (m_kNodes[index].Code == pos.Data) return index;
        }
        m_kNodes[m_iCount] = new Node { Code = pos.Data, G = float.MaxValue, CameFrom = NONE, NextOfChain = first - 1 };
        first = ++m_iCount;
        return m_iCount - 1;
    }

    public void Clear() {
        // A small search leaves a large table mostly untouched.
        if (m_iCount < m_kFirstOfChain.Length / 8) {
            for (int i = 0; i < m_iCount; i++) m_kFirstOfChain[ChainOf(m_kNodes[i].Pos)] = 0;
        } else {
            Array.Clear(m_kFirstOfChain);
        }
        m_iCount = 0;
    }

    private int ChainOf(SimpleWalkPos pos) => pos.X + pos.Y * ROW_FACTOR & m_kFirstOfChain.Length - 1;

    private void Grow(int capacity) {
        Array.Resize(ref m_kNodes, capacity);
        m_kFirstOfChain = new int[(int)BitOperations.RoundUpToPowerOf2((uint)capacity)];
        for (int i = 0; i < m_iCount; i++) {
            ref int first = ref m_kFirstOfChain[ChainOf(m_kNodes[i].Pos)];
            m_kNodes[i].NextOfChain = first - 1;
            first = i + 1;
        }
    }
}
