namespace Client.Hud;

/// <summary>What a line of the HUD's log is about.</summary>
[Flags]
public enum MDebugChannel {
    MDebug_Invalid = 0,
    MDebug_Default = 1,
    MDebug_Move = 2,
    MDebug_Skill = 4,
    MDebug_Buff = 8,
    MDebug_Death = 16,
    MDebug_AI = 32,
    MDebug_UI = 64,
    MDebug_Component = 128,
    MDebug_Network = 256,
}

/// <summary>How a line of the HUD's log looks, and how bad it is.</summary>
public enum MDebugColor { MDebug_None, MDebug_Green, MDebug_Yellow, MDebug_Red, MDebug_Warning, MDebug_Error }
