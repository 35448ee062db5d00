namespace Vexmoor.CustomScene.Runtime.Grass;

/// <summary>Grass with the same mesh and material is drawn together.</summary>
public readonly record struct GrassBatchKey(int MeshIndex, int MaterialIndex);
