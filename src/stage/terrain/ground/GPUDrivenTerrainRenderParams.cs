using Engine;
using Engine.Maths;
using Format;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>How a terrain is drawn; its owner may change it, and applies it then.</summary>
[Stored]
public partial class GPUDrivenTerrainRenderParams {
    public bool isFrustumCullEnabled;
    public int boundsHeightRedundance = 5;
    public EvaluateNodeMode evaluateNodeMode;
    public float distanceEvaluation = 1;
    public float screenPercentage = 0.35f;
    public bool patchDebug, nodeDebug, mipDebug, blendDebug, nodeBoundsDebug, patchBoundsDebug;
    public Matrix4 localToWorldTransform;
    public Matrix4 worldToViewMatrix;
    public Matrix4 viewToProjectionMatrix;
}
