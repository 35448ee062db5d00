/*
 * Cuts the view of a camera into 16 by 16 by z clusters, using the inverse of its projection and
 * view matrices. ClusterGenerate keeps that matrix, and NeedRefresh compares the camera with it.
 */
using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Stage;

/// <summary>Clusters of what a camera sees.</summary>
public sealed class JClusterLightGenrate(ComputeProgram generate, ComputeProgram assign, int z = 64) : JClusterLightBase(generate, assign, 16, 16, z) {
    Matrix4 prevMatrix = Matrix4.Identity;

    protected override int Space => 2;

    static Matrix4 FromClip(Camera camera) => (camera.Projection * camera.WorldToView).Inverse;

    /// <summary>
    /// Asking changes nothing: after any change of the matrix it stays true until ClusterGenerate
    /// runs.
    /// </summary>
    public bool NeedRefresh(Camera? camera) => camera.Alive() && FromClip(camera) != prevMatrix;

    public void ClusterGenerate(Camera camera) {
        prevMatrix = FromClip(camera);
        Generate(values => {
            values.SetInt("_inWorldSpace", 0);
            values.SetMatrix("_vpMatrixInv", prevMatrix);
            values.SetFloat("_farOverNear", camera.Far / camera.Near);
        });
    }
}
