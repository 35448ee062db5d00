/*
 * Compares by value, so an equal name and mode find the same layout.
 */
namespace Vexmoor.CustomScene.Runtime.Rendering;

public readonly record struct ShaderMetaDataKey(string ShaderName, CustomLightingMode LightingMode);
