namespace ZkQS;

/// <summary>How much a machine can do. A quality level is the number of its grade.</summary>
public enum QualityGradeType { None = -1, VeryLow, Low, Middle, High, VeryHigh, ENum }
