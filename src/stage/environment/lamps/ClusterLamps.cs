using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>
/// More small lamps than the engine takes, as of all windows of a town: those below its object, which stay switched off themselves.
/// Surfaces look up the few that reach them.
/// </summary>
public sealed partial class ClusterLamps : Component {
    /// <summary>Finds the lamps of each cluster.</summary>
    [Stored] public ComputeProgram? program;
    /// <summary>The box round its object in which they shine.</summary>
    [Stored] public Vector3 size = new(64);

    readonly List<(Light Lamp, float Own)> lamps = [];
    readonly List<Light?> lit = [];
    JClusterLightInWorldSpace? clusters;
    float strength;

    /// <summary>How bright they are, against what each says. At 0 they cost nothing.</summary>
    public float Strength {
        get => strength;
        set {
            if (strength == value) return;
            strength = value;
            if (EnabledInTree) Show();
        }
    }

    protected override void OnEnabled() => Show();

    protected override void OnDisabled() {
        if (clusters == null) return;
        JClusterLightBase.HideFromShaders();
        clusters.Dispose();
        clusters = null;
    }

    void Show() {
        if (strength <= 0 || !Gpu.IsPresent || !program.Alive()) {
            if (clusters != null) JClusterLightBase.HideFromShaders();
            return;
        }
        bool isNew = clusters == null;
        if (isNew) Begin(program);
        foreach (var (lamp, own) in lamps) if (lamp.Alive()) lamp.Intensity = own * strength;
        clusters!.UpdateLightBuffer(lit);
        if (isNew) clusters.LightClusterAssign();       // which reach where stays the same
        clusters.SetShaderParameters();
    }

    void Begin(ComputeProgram compute) {
        if (lamps.Count == 0) foreach (var lamp in SceneObject.GetAllBelow<Light>()) {
            lamps.Add((lamp, lamp.Intensity));
            lit.Add(lamp);
        }
        clusters = new(compute, compute);
        clusters.ClusterGenerate(new Bounds(Transform.Position, size / 2));
    }
}
