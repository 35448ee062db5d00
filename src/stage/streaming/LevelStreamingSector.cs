using System.Numerics;
using Client.Scripts;
using Engine;
using Engine.Effects;
using Engine.Graphics;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Where the light of a renderer lies in the lightmaps of the scene.</summary>
[Stored]
public partial struct RendererLightmapInfo {
    public int lightmapIndex;
    /// <summary>Scale and offset.</summary>
    public Vector4 lightmapST;
}

/// <summary>Stands on the root of an object template that comes with a sector, and knows what is lit and what burns below it.</summary>
public sealed partial class LevelStreamingSector : Component {
    ParticleEmitter[] particleSystems = [];
    bool bHasInitParticleSystemList;
    [Stored] internal MeshRenderer?[]? renderers;
    /// <summary>One for each renderer in the first lightmap set, then in the second, and so on.</summary>
    [Stored] internal RendererLightmapInfo[]? rendererLightmaps;

    public static event Action<MeshRenderer?[]?>? OnSectorMeshRendererLoad, OnSectorMeshRendererUnload;
    public static event Action<ParticleEmitter[]>? OnSectorParticleSystemLoad, OnSectorParticleSystemUnload;

    public void OnLoad() {
        CollectParticleSystems();
        OnSectorMeshRendererLoad.Tell(renderers);
        OnSectorParticleSystemLoad.Tell(particleSystems);
    }

    public void OnUnload() {
        foreach (var scripts in SceneObject.GetAllBelow<SceneScripts>(true)) scripts.Leave();
        OnSectorMeshRendererUnload.Tell(renderers);
        OnSectorParticleSystemUnload.Tell(particleSystems);
    }

    public void CollectParticleSystems() {
        if (bHasInitParticleSystemList) return;
        particleSystems = [.. SceneObject.GetAllBelow<ParticleEmitter>(true)];
        bHasInitParticleSystemList = true;
    }

    public void ApplyLightmapSet(int lightmapSet) {
        if (renderers is not { Length: > 0 } lit) return;
        if (lightmapSet < 0 || (lightmapSet + 1L) * lit.Length > (rendererLightmaps?.Length ?? 0)) {
            StreamingLog.Log("Invalid lightmap set", LogLevel.Warning);
            return;
        }
        for (int i = 0; i < lit.Length; i++) {
            if (!lit[i].Alive()) continue;
            ref readonly var place = ref rendererLightmaps![lightmapSet * lit.Length + i];
            (lit[i]!.LightmapIndex, lit[i]!.LightmapScaleOffset) = (place.lightmapIndex, place.lightmapST);
        }
    }

    public void Clear() => (renderers, rendererLightmaps) = (null, null);
}
