using Engine;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>How a level was cut into the sectors of one layer.</summary>
[Stored]
public partial struct StreamingWorldLayerConfig {
    public float SectorSizeX, SectorSizeY, MaxSide, ViewDistance;
    public string? LayerName;
    public int mergeSize;
}

/// <summary>Tells the tools for levels how to cut a scene; the game itself reads the level that came of it.</summary>
public sealed partial class StreamingWorldLayers : Component {
    [Stored] public bool SimulateParticleFlag = true;
    [Stored] public bool SampleAnimationFlag = true;
    [Stored] public bool SampleAnimatorFlag = true;
    [Stored] public List<StreamingWorldLayerConfig> StreamingWorldLayerCfgs = [];
    [Stored] public float GrassLayerSize;
    [Stored] public float GrassChunkSizeLimit;
    [Stored] public int GrassChunkCountLimit;
    [Stored] public int GrassMergeSize;
    [Stored] public SceneCustomData CustomData;
}
