using Engine;
using Vexmoor.Base;

namespace Client.Navigation;

/// <summary>A cell and a height in it: what ways are made of.</summary>
public sealed partial class Point : IPool, IDisposable, IRenewed {
    public int x, z;
    public ushort heightLayer;
    /// <summary>In hundredths of a metre.</summary>
    public short MeshY;
    /// <summary>The waypoint that it is, how many layers the cell has, and which sides of it are blocked, where the path finder says so.</summary>
    public int WayPointRef, HeightCount, CornerType;

    public Point() { }

    public Point(int xpos, int ypos, ushort heightLayer, short meshY) => SetData(xpos, ypos, heightLayer, meshY);

    public void SetData(int xpos, int ypos, ushort heightLayer, short meshY) => (x, z, this.heightLayer, MeshY) = (xpos, ypos, heightLayer, meshY);

    public void Copy(Point other) => SetData(other.x, other.z, other.heightLayer, other.MeshY);

    public void ReSet() => SetData(-1, -1, 0, 0);

    public partial void Renew();
    public void Revive() { }
    public void Dispose() => Renew();

    public override string ToString() => $"({x}, {z}), height:{heightLayer}, meshY:{MeshY}, waypointRef:{WayPointRef}";
}
