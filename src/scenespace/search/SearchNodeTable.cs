using System.Numerics;

namespace TqSceneSpace;

/// <summary>
/// The nodes of a path search by their walk position. One look-up answers what a closed set, a predecessor map and a score map
/// would answer apart. Nodes of neighbouring cells lie side by side, in tiles of 4 × 4 cells, because a search always asks for
/// a cell's neighbours together. Further layers of the same cells lie in further tiles.
/// </summary>
internal sealed class SearchNodeTable {
    public const int NONE = -1;

    /// <summary>The cost of an expanded node: no offer can be lower.</summary>
    public const float CLOSED = float.NegativeInfinity;

    private const int TILE_SIZE = 4;
    private const int TILE_NODES = TILE_SIZE * TILE_SIZE;

    /// <summary>Spreads the rows of tiles over the chains so that only tiles far apart share one.</summary>
    private const int ROW_FACTOR = 392905;

    private Node[] m_kNodes = [];
    private Tile[] tiles = [];
    private int tileCount;

    /// <summary>Each chain begins with the number of a tile, from 1 on; 0 ends it.</summary>
    private int[] chains = [0];

    public struct Node {
        /// <summary>The cost of the best way from the start.</summary>
        public float G;

        /// <summary>The number of steps of that way.</summary>
        public int Depth;

        public int CameFrom;
        public int HeightValue;
    }

    private struct Tile {
        public SimpleGrid Place;
        public int NextOfChain;
    }

    public ref Node this[int index] => ref m_kNodes[index];

    public SimpleWalkPos PosOf(int index) {
        SimpleGrid place = tiles[index / TILE_NODES].Place;
        int inTile = index % TILE_NODES;
        return new SimpleWalkPos(
            place.X * TILE_SIZE + inTile % TILE_SIZE, place.Y * TILE_SIZE + inTile / TILE_SIZE, m_kNodes[index].HeightValue);
    }

    /// <summary>Makes room for that many nodes, if they lie together.</summary>
    public void EnsureCapacity(int capacity) {
        if (capacity > m_kNodes.Length) Grow(capacity / TILE_NODES + 1);
    }

    /// <summary>The index of a node; one that was not reached before has the highest cost.</summary>
    public int FindOrAdd(int x, int y, int heightValue) {
        SimpleGrid place = new((int)((uint)x / TILE_SIZE), (int)((uint)y / TILE_SIZE));
        int inTile = (int)((uint)x % TILE_SIZE + (uint)y % TILE_SIZE * TILE_SIZE);
        ref int link = ref chains[ChainOf(place)];
        while (link != 0) {
            ref Tile tile = ref tiles[link - 1];
            if (tile.Place.Data == place.Data) {
                int index = (link - 1) * TILE_NODES + inTile;
                ref Node node = ref m_kNodes[index];
                if (node.HeightValue == heightValue) return index;
                if (node.HeightValue == NONE) {
                    node = new Node { G = float.MaxValue, CameFrom = NONE, HeightValue = heightValue };
                    return index;
                }
            }
            link = ref tile.NextOfChain;
        }

        if (tileCount == tiles.Length) {
            Grow(Math.Max(2 * tileCount, TILE_NODES));
            return FindOrAdd(x, y, heightValue);
        }
        tiles[tileCount] = new Tile { Place = place };
        m_kNodes.AsSpan(tileCount * TILE_NODES, TILE_NODES).Fill(new Node { HeightValue = NONE });
        link = ++tileCount;
        return FindOrAdd(x, y, heightValue);
    }

    public void Clear() {
        // A small search leaves a large table mostly untouched.
        if (tileCount < chains.Length / 8) {
            for (int i = 0; i < tileCount; i++) chains[ChainOf(tiles[i].Place)] = 0;
        } else {
            Array.Clear(chains);
        }
        tileCount = 0;
    }

    private int ChainOf(SimpleGrid place) => place.X + place.Y * ROW_FACTOR & chains.Length - 1;

    private void Grow(int room) {
        Array.Resize(ref tiles, room);
        Array.Resize(ref m_kNodes, room * TILE_NODES);
        chains = new int[(int)BitOperations.RoundUpToPowerOf2((uint)room)];
        // From the last tile back, so that the tiles of a place keep their order.
        for (int i = tileCount - 1; i >= 0; i--) {
            ref int first = ref chains[ChainOf(tiles[i].Place)];
            tiles[i].NextOfChain = first;
            first = i + 1;
        }
    }
}
