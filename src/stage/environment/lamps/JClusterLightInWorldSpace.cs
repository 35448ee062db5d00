/*
 * Cuts a box of the world into 32 by 32 by z clusters, 16384 at the default z of 16.
 * ClusterGenerate keeps the box in preBounds; NeedRefresh compares with it and SetShaderParameters
 * sends it on, so ClusterGenerate has to come first.
 */
using System.Numerics;
using Engine;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Stage;

/// <summary>Clusters of a box in the world.</summary>
public sealed class JClusterLightInWorldSpace(ComputeProgram generate, ComputeProgram assign, int z = 16) : JClusterLightBase(generate, assign, 32, 32, z) {
    static readonly ValueName MINBOUND = "minBound", MAXBOUND = "maxBound";
    Bounds preBounds;

    protected override int Space => 1;

    public bool NeedRefresh(BoxCollider? box) =>
        box.Alive() && (!Calc.Same(box.Bounds.Centre, preBounds.Centre) || !Calc.Same(box.Bounds.Extents, preBounds.Extents));

    public void ClusterGenerate(BoxCollider box) => ClusterGenerate(box.Bounds);

    public void ClusterGenerate(Bounds box) {
        preBounds = box;
        Generate(values => {
            values.SetInt("_inWorldSpace", 1);
            SetBounds(values);
        });
    }

    /// <summary>
    /// Shaders get the very box the clusters were cut from, since another would lead a place to the
    /// wrong cluster.
    /// </summary>
    public override void SetShaderParameters() {
        base.SetShaderParameters();
        SetBounds(ShaderValues.Global);
    }

    void SetBounds(ShaderValues values) {
        values.SetVector(MINBOUND, new(preBounds.Min, 0));
        values.SetVector(MAXBOUND, new(preBounds.Max, 0));
    }
}
