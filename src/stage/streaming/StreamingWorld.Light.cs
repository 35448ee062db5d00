using Engine;
using Engine.Graphics;
using Vexmoor.CustomScene.Runtime;

namespace Client.Stage;

public sealed partial class StreamingWorld {
    StoredSunlight? sunlight;
    int chosenLight = -1, litBy = -1;                   // the wish, and what has come
    SceneEnvironment? litPlace;                         // that has the probes of this world
    LightProbes? installed;

    // What was stored with the level counts unless the scene itself has light.
    void BeginLight() {
        if (LevelStreaming.storedLight is not { } light || !light.Alive()) return;
        if (light.sun.Count > 1) {
            sunlight = new(new(light.sun));
            QualityManager.Rehearse();
        }
        if (LevelStreaming.terrainLightmapSets.terrainLightmapInfo == null) LevelStreaming.terrainLightmapSets = light.terrain;
        chosenLight = Math.Max(0, light.sets.IndexOf(WorldStreamFacade.Instance.LightName));
        SubsceneManager!.BeginWithLightmapSet(chosenLight);
    }

    LightProbes? StoredProbes() {
        var light = LevelStreaming.storedLight;
        return light.Alive() && chosenLight >= 0 && chosenLight < light.lightProbes.Count ? light.lightProbes[chosenLight] : null;
    }

    // For what has no light of its own: with static things, not before them.
    void ApplyStoredLight(int quality, LightProbes? ofScene) {
        InstallProbes(ofScene ?? StoredProbes());
        ApplyTerrainLight(quality);
        if (chosenLight != litBy) sunlight?.RelightLamps();
        litBy = chosenLight;
    }

    // Into the look of the scene as it is now; that of a scene left behind gives them back. Without any, those of the scene itself stay.
    void InstallProbes(LightProbes? probes) {
        RemoveProbes();
        if (probes == null) return;
        (litPlace, installed) = (SceneEnvironment.Current, probes);
        litPlace.Probes = probes;
    }

    void RemoveProbes() {
        if (litPlace.Alive() && litPlace.Probes == installed) litPlace.Probes = null;
        (litPlace, installed) = (null, null);
    }

    /// <summary>Changes the stored light of ground and static things to the set of that name, as soon as it has come. False when there is none.</summary>
    public bool ChangeLight(string name) {
        if (LevelStreaming.storedLight is not { } light || !light.Alive() || light.sets.IndexOf(name) is not (>= 0 and var set)) return false;
        if (set == chosenLight || chosenLight < 0) return true;
        chosenLight = set;
        SubsceneManager?.ChangeLightmapSet(set, inTurns: sunlight != null);
        return true;
    }

    // The sets differ only in their lamps: those are out while pieces and ground change, each in its own frame.
    void FollowLight() {
        sunlight?.Follow(QualityManager.IsInTurns || TerrainLightmapManager is { IsChanging: true });
        QualityManager.Update(mayServe: sunlight is not { AreLampsOn: true });
    }
}
