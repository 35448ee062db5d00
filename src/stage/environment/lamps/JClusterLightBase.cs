using System.Numerics;
using System.Runtime.InteropServices;
using Engine;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>Many lamps for shaders: space is cut into clusters, and each knows the few lamps that reach into it.</summary>
public abstract class JClusterLightBase : IDisposable {
    /// <summary>A lamp as kernels read it.</summary>
    [StructLayout(LayoutKind.Sequential)]
    public struct PointLight { public Vector3 color; public float intensity; public Vector3 position; public float radius; }

    protected const int maxNumLights = 512, maxNumLightsPerCluster = 16;
    const int CornerBytes = 96;                         // eight corners

    static readonly ValueName
        NUM_CLUSTER_X = "_numClusterX", NUM_CLUSTER_Y = "_numClusterY", NUM_CLUSTER_Z = "_numClusterZ", CLUSTER_BUFFER = "_clusterBuffer",
        SPACE = "_clusterSpace", LIGHT_BUFFER = "_lightBuffer", LGITH_ASSIGN_BUFFER = "_lightAssignBuffer", ASSIGN_TABLE = "_assignTable";

    readonly ComputeProgram JClusterLightGenrateShader, clusterLightAssignShader;
    readonly PointLight[] records = new PointLight[maxNumLights];

    public readonly int numClusterX, numClusterY, numClusterZ;
    internal readonly GpuBuffer clusterBuffer, lightBuffer, lightAssignBuffer, assignTable;

    protected JClusterLightBase(ComputeProgram generate, ComputeProgram assign, int x, int y, int z) {
        (JClusterLightGenrateShader, clusterLightAssignShader, numClusterX, numClusterY, numClusterZ) = (generate, assign, x, y, z);
        int count = x * y * z;
        (clusterBuffer, lightBuffer) = (new(count, CornerBytes, "Clusters"), new(maxNumLights, 32, "Lamps"));
        (lightAssignBuffer, assignTable) = (new(count * maxNumLightsPerCluster, 4, "Lamps of clusters"), new(count, 8, "Table of clusters"));
    }

    public virtual void Dispose() {
        foreach (var buffer in (ReadOnlySpan<GpuBuffer>)[clusterBuffer, lightBuffer, lightAssignBuffer, assignTable]) buffer.DestroyNow();
        GC.SuppressFinalize(this);
    }

    /// <summary>Works out the corners of all clusters; the derived class has said of which space.</summary>
    protected void Generate(Action<ShaderValues> space) {
        SetCounts(JClusterLightGenrateShader);
        space(JClusterLightGenrateShader);
        JClusterLightGenrateShader.SetBuffer(CLUSTER_BUFFER, clusterBuffer);
        CommandList.Now.Dispatch(JClusterLightGenrateShader, JClusterLightGenrateShader.FindKernel("ClusterGenerate"), numClusterZ);
    }

    /// <summary>Takes the lamps that shine from a point, up to 512.</summary>
    public virtual void UpdateLightBuffer(IReadOnlyList<Light?> lights) {
        int count = 0;
        Array.Clear(records);
        for (int i = 0; i < lights.Count; i++) {
            var light = lights[i];
            if (!light.Alive() || light.Kind != LightKind.Point || count == maxNumLights) continue;
            records[count++] = new() {
                color = new(light.Colour.R, light.Colour.G, light.Colour.B), intensity = light.Intensity,
                position = light.Transform.Position, radius = light.Range,
            };
        }
        CommandList.Now.Write<PointLight>(lightBuffer, records);
        clusterLightAssignShader.SetInt("_numLights", count);
    }

    public void LightClusterAssign() {
        SetCounts(clusterLightAssignShader);
        clusterLightAssignShader.SetInt("_maxNumLightsPerCluster", maxNumLightsPerCluster);
        clusterLightAssignShader.SetBuffer(CLUSTER_BUFFER, clusterBuffer);
        SetBuffers(clusterLightAssignShader);
        CommandList.Now.Dispatch(clusterLightAssignShader, clusterLightAssignShader.FindKernel("LightAssign"), numClusterZ);
    }

    /// <summary>How shaders find the cluster of a place: 1 in a box of the world, 2 in what the camera sees.</summary>
    protected abstract int Space { get; }

    /// <summary>Shaders look for no lamps in clusters any more.</summary>
    public static void HideFromShaders() => ShaderValues.Global.SetInt(SPACE, 0);

    /// <summary>For every shader that reads the lamps of clusters.</summary>
    public virtual void SetShaderParameters() {
        ShaderValues.Global.SetInt(SPACE, Space);
        SetCounts(ShaderValues.Global);
        SetBuffers(ShaderValues.Global);
    }

    void SetCounts(ShaderValues values) {
        values.SetFloat(NUM_CLUSTER_X, numClusterX);
        values.SetFloat(NUM_CLUSTER_Y, numClusterY);
        values.SetFloat(NUM_CLUSTER_Z, numClusterZ);
    }

    void SetBuffers(ShaderValues values) {
        values.SetBuffer(LIGHT_BUFFER, lightBuffer);
        values.SetBuffer(LGITH_ASSIGN_BUFFER, lightAssignBuffer);
        values.SetBuffer(ASSIGN_TABLE, assignTable);
    }
}
