namespace Vexmoor.GPUDrivenTerrain;

/// <summary>Who chooses what is drawn of a terrain: the graphics card, or jobs.</summary>
public enum GPUComputeMode { GPU, CPUInstance }
