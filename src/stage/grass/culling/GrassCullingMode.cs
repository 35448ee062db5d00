namespace Vexmoor.CustomScene.Runtime.Grass;

/// <summary>Whether a chunk that is partly in view is shown as a whole, or each of its grasses is looked at.</summary>
public enum GrassCullingMode { Chunk, Grass }
