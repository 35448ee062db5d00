namespace Zk.UI;

/// <summary>Which pages for accounts a build has.</summary>
public enum EnvType { Default = 0, BanShuVn = 1, CnNormal = 2, OverSea = 3 }
