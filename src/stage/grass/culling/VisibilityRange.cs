namespace Vexmoor.CustomScene.Runtime.Grass;

/// <summary>Where the visible grass of a batch stands in the list of all, and how much it is.</summary>
public struct VisibilityRange { public int Offset, Count; }
