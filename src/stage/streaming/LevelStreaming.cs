using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>The light of a scene at one quality: what was worked out when the content was made.</summary>
[Stored]
public partial struct LevelSteamingLightmapSet {
    public LightBakeInfo lightBakeInfo;
    /// <summary>For what moves and has no lightmap.</summary>
    public LightProbes? lightProbes;
    /// <summary>Names of textures, by the index that renderers have.</summary>
    public string[]? lightmaps;
    public string[]? shadowMasks;
}

/// <summary>What the makers of a level say of the whole of it.</summary>
[Stored]
public partial struct SceneCustomData {
    public Bounds SceneBounds;
    public float ScanningHeight;
}

/// <summary>Makes a scene one that streams: while it is enabled, its level is there round every view.</summary>
public sealed partial class LevelStreaming : Component, IDebugShapes {
    /// <summary>The level that streams here; without one it is that with the name of the scene.</summary>
    [Stored] public string Level { get; set; } = "";
    [Stored] public Bounds WorldBounds;
    /// <summary>One for each quality.</summary>
    [Stored] public LevelSteamingLightmapSet[]? lightmapSets;
    [Stored] public LevelStreamingTerrainLightmapSets terrainLightmapSets;
    /// <summary>The light that was worked out with the level.</summary>
    [Stored] public LevelLight? storedLight;
    [Stored] public SceneCustomData customData;
    [Stored] public StreamingTerrainColliderConfig streamingColliderConfig = new();

    /// <summary>Among the shapes for developers: the boxes of sectors.</summary>
    [Stored] public bool ShowLevelBounds { get; set; }
    /// <summary>And how far each view reaches.</summary>
    [Stored] public bool ShowViews { get; set; }

    /// <summary>None while its scene waits for another to go.</summary>
    public StreamingWorld? World { get; internal set; }

    public int NumLightmapSet => lightmapSets?.Length ?? 0;
    public bool IsInitialized => World is { IsInitialized: true };

    internal string SceneName => Level.Length > 0 ? Level : SceneObject.Scene?.Name ?? "?";

    protected override void OnEnabled() {
        StreamingLog.Log("[WorldStream] TryEnterScene:" + SceneName, LogLevel.Debug, true);
        WorldStreamFacade.Instance.EnterScene(this);
    }

    protected override void OnDisabled() {
        StreamingLog.Log("[WorldStream] TryLeaveScene:" + SceneName, LogLevel.Debug, true);
        WorldStreamFacade.Instance.LeaveScene(this);
    }

    protected override void OnLateUpdate() => WorldStreamFacade.Instance.LateUpdate(false, World);

    public void DrawShapes() => World?.OnDrawGizmos(ShowLevelBounds, true, ShowViews);
}
