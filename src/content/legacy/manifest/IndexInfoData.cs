namespace Vexmoor.ZkAsset;

/// <summary>Where the record of a name lies in its slot's file.</summary>
public readonly record struct IndexInfoData(int Offset, int Length);
