namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>A value that each instance has: the bytes of all before it, and its own.</summary>
public record struct ShaderParameterMetaData(int NameID, int Offset, int Size);
