namespace Client.Tools;

/// <summary>How a parameter of a command is edited.</summary>
public enum GMParamType { Bool, Int, Float, String, Selection }
