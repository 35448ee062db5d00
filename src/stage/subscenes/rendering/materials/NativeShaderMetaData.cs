using Engine.Native;

namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>What a shader reads of each instance.</summary>
public struct NativeShaderMetaData : IDisposable {
    public bool LightMapped;
    /// <summary>Bytes for an instance, a multiple of 16.</summary>
    public int Size;
    public NativeList<ShaderParameterMetaData> Parameters;

    public void Dispose() => Parameters.Dispose();
}
