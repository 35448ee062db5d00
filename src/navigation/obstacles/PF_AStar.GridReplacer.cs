using System.Runtime.InteropServices;
using Engine;

namespace Client.Navigation;

public sealed partial class PF_AStar {
    /// <summary>Cells that are otherwise than the map says, while it is there: a wall, a ladder, a bridge.</summary>
    public sealed partial class GridReplacer : IRenewed {
        internal readonly Dictionary<int, ReplacerData> m_kGrids = [];
        [Kept("it is the place of the record")] internal ushort m_usId;

        /// <summary>Heights count from the base height, not from the ground.</summary>
        public bool m_bUseBaseHeight;
        /// <summary>In thousandths of a metre.</summary>
        public float m_fBaseHeight;
        /// <summary>An air wall may show where it is.</summary>
        public bool m_bUseDefaultEffect;
        /// <summary>The air wall is shown.</summary>
        public bool m_bIsShowEffect;
        /// <summary>It is switched off, and its cells are those of the map.</summary>
        public bool m_bIsNoObstacle = true;
        /// <summary>The material of the air wall.</summary>
        public int m_iMatId;
        /// <summary>Of several over a cell the highest counts.</summary>
        public int m_iPriority;

        /// <summary>What a cell is like instead; the offset is in thousandths of a metre.</summary>
        [StructLayout(LayoutKind.Sequential, Pack = 1)]
        public struct ReplacerData {
            public byte GridLevel;
            public bool Walkable;
            public float HeightOffset, RealHeight;
        }

        /// <summary>Covers a cell, unless it does already.</summary>
        public void AddGrid(int x, int y, bool walkAble, byte gridLevel, float heightOffset) =>
            m_kGrids.TryAdd(GetGridId(x, y), new() { GridLevel = gridLevel, Walkable = walkAble, HeightOffset = heightOffset });

        public void ClearGrids() {
            (m_bUseBaseHeight, m_bUseDefaultEffect, m_fBaseHeight, m_iMatId, m_iPriority) = (false, false, 0, 0, 0);
            m_kGrids.Clear();
        }

        public bool TryGeReplacerData(int x, int z, out ReplacerData replaceData) => m_kGrids.TryGetValue(GetGridId(x, z), out replaceData);

        public partial void Renew();

        public override string ToString() => $"usId:{m_usId}, m_fBaseHeight:{m_fBaseHeight}";
    }
}
