namespace Client.Stage;

/// <summary>Why a figure has a bright rim.</summary>
public enum FresnelFunctionType { None, Skill, Buff, NormalSelect, SpecialSelect, SkillPerform }
