using Engine;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>For whoever makes a map: shows the lamps of clusters while a scene is worked on. In the running game its object goes at once.</summary>
public sealed partial class JClusterLightRender : Component {
    /// <summary>Clusters of a box in the world; else of what the camera sees.</summary>
    [Stored] public bool inWorldSpace;
    [Stored] public ComputeProgram? JClusterLightGenrateShader, clusterLightAssignShader;
    [Stored] public List<Light?> pointLights = [];
    [Stored] public BoxCollider? worldBox;

    JClusterLightBase? JClusterLightGenrateCS;

    protected override void OnEnabled() => SceneObject.Destroy();
    protected override void OnDisabled() => Close();

    /// <summary>Works the clusters out for this moment and lets shaders see them; or takes them away.</summary>
    public void Refresh(bool open) {
        var values = ShaderValues.Global;
        values.SetKeyword("VIEW_CLUSTER_LIGHT", false);
        values.SetKeyword("WORLD_CLUSTER_LIGHT", false);
        JClusterLightBase.HideFromShaders();
        if (!open || !JClusterLightGenrateShader.Alive() || !clusterLightAssignShader.Alive()) return;
        if (inWorldSpace && worldBox.Alive()) {
            var clusters = JClusterLightGenrateCS as JClusterLightInWorldSpace
                ?? Use(new JClusterLightInWorldSpace(JClusterLightGenrateShader, clusterLightAssignShader));
            clusters.ClusterGenerate(worldBox);
        } else if (!inWorldSpace && Camera.Main is { } camera) {
            var clusters = JClusterLightGenrateCS as JClusterLightGenrate
                ?? Use(new JClusterLightGenrate(JClusterLightGenrateShader, clusterLightAssignShader));
            clusters.ClusterGenerate(camera);
        } else return;
        JClusterLightGenrateCS!.UpdateLightBuffer(pointLights);
        JClusterLightGenrateCS.LightClusterAssign();
        JClusterLightGenrateCS.SetShaderParameters();
        values.SetKeyword(inWorldSpace ? "WORLD_CLUSTER_LIGHT" : "VIEW_CLUSTER_LIGHT", true);
    }

    /// <summary>Begins anew in the space that is chosen now.</summary>
    public void RefreshRenderModel() {
        Close();
        Refresh(true);
    }

    T Use<T>(T clusters) where T : JClusterLightBase {
        Close();
        JClusterLightGenrateCS = clusters;
        return clusters;
    }

    void Close() {
        if (JClusterLightGenrateCS == null) return;
        JClusterLightBase.HideFromShaders();
        JClusterLightGenrateCS.Dispose();
        JClusterLightGenrateCS = null;
    }
}
