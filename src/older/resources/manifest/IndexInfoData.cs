namespace Vexmoor.ZkAsset;

/// <summary>Where the record of a name lies in its slot's file. Files hold it as it is.</summary>
public readonly record struct IndexInfoData(int Offset, int Length);
