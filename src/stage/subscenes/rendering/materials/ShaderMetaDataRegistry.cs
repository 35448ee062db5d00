using Engine.Native;

namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>Says what shaders read of each instance. It lives as long as the program.</summary>
public sealed unsafe class ShaderMetaDataRegistry {
    readonly Dictionary<ShaderMetaDataKey, nint> _shaderMetaData = [];      // shaders with a layout of their own; none has one so far
    readonly NativeShaderMetaData* _defaultLightMappedMetaData = Layout((PropertyIDs.LightmapST, 16));
    readonly NativeShaderMetaData* _defaultSHLightingMetaData = Layout((PropertyIDs.SHCoefficients, 128));
    readonly NativeShaderMetaData* _defaultMetaData = Layout();

    ShaderMetaDataRegistry() { }

    public static ShaderMetaDataRegistry Instance { get; } = new();

    /// <summary>None for a shader without a layout of its own, unless the usual one will do.</summary>
    public NativeShaderMetaData* GetShaderMetaData(string shaderName, CustomLightingMode lightingMode, bool useDefault) =>
        _shaderMetaData.TryGetValue(new(shaderName, lightingMode), out nint own) ? (NativeShaderMetaData*)own
        : !useDefault ? null
        : lightingMode == CustomLightingMode.SHLighting ? _defaultSHLightingMetaData
        : lightingMode == CustomLightingMode.LightMap ? _defaultLightMappedMetaData : _defaultMetaData;

    // All have their place, and then what light needs.
    static NativeShaderMetaData* Layout(params ReadOnlySpan<(int NameID, int Size)> more) {
        var made = (NativeShaderMetaData*)NativeHeap.Allocate(sizeof(NativeShaderMetaData));
        made->Parameters = new(4);
        foreach (var (name, size) in (ReadOnlySpan<(int, int)>)[(PropertyIDs.ObjectToWorld, 48), (PropertyIDs.WorldToObject, 48), .. more]) {
            made->Parameters.Add(new(name, made->Size, size));
            made->Size += size;
        }
        return made;
    }
}
