using Engine;
using Engine.Scenes;

namespace Client.Stage;

[Stored]
public partial struct StreamingViewOverride {
    public float ViewDistance;
}

/// <summary>How far one sees in this scene, layer by layer; 0 leaves a layer as it is.</summary>
public sealed partial class StreamingViewOverrideConfig : Component {
    [Stored] public List<StreamingViewOverride>? StreamingViewOverrides;
}
