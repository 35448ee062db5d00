using Engine;
using Engine.Assets;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>The lightmaps of one set by their names, in the order that renderers count them in.</summary>
public sealed partial class HLightmapData : Asset {
    [Stored] public string[]? lightmaps, shadowmasks;
    [Stored] public LightProbes? lightProbes;
    [Stored] public int lightmapIndex;
}
