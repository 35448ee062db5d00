using System.Runtime.InteropServices;

namespace Client.Navigation;

public sealed partial class PF_AStar {
    /// <summary>A layer of a cell as it is now, with what covers it. All is 0 when there is none.</summary>
    [StructLayout(LayoutKind.Sequential, Pack = 1)]
    public struct GridDynamicData {
        public byte GridLevel, HeightLayer;
        public bool Walkable, m_bUsing, IsMultiLayer;
        /// <summary>Its place in the map.</summary>
        public ushort column, row;
        /// <summary>In hundredths of a metre.</summary>
        public float MeshY;
    }
}
