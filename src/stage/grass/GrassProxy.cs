using Format;
using Vexmoor.CustomScene.Runtime.Rendering;

namespace Vexmoor.CustomScene.Runtime.Grass;

/// <summary>The grass of one piece of a world, and the places that it has among all grass; none as long as there is no room.</summary>
public unsafe struct GrassProxy {
    public GrassItemData.Unmanaged* Grasses;
    public int GrassCount;
    public HeapBlock HeapBlock;
    public int ProxyId;
}
