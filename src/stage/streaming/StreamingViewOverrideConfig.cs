using Engine;
using Engine.Scenes;

namespace Client.Stage;

[Stored]
public partial struct StreamingViewOverride {
    public float ViewDistance;
}

/// <summary>The draw distance of this scene in metres, from the layer of the smallest things to that of the largest; 0 leaves a layer as it is.</summary>
public sealed partial class StreamingViewOverrideConfig : Component {
    [Stored] public List<StreamingViewOverride>? StreamingViewOverrides;
}
