namespace Client.Tools;

/// <summary>Which crowd a record has.</summary>
public enum RobotDataType {
    P100, P500, Boss1, Boss2, Boss3, Boss4, Guild, Gvg,
    Career1Knight, Career2Wizzard, Career3Archer, Career4Priest, Career5Assasin, Career6Merchant
}

/// <summary>Names the records of crowds that play by themselves. Nothing plays them yet.</summary>
public static class RecordPlayer {
    public static bool m_bIsLoading, m_bIsUpdate, m_bIsRecordingCreate, m_bIsPlaying_Create, m_bIsPlaying_Skill;
    public static int m_iIndex;
    public static float m_fplayingTime, m_fCycleTime_Create, m_fCycleTime_Skill;
    public static RobotDataType m_bSelectRobotType = RobotDataType.Boss1;

    public static readonly Dictionary<RobotDataType, (string createFile, string skillFile)> RobotDataConfig =
        Enum.GetValues<RobotDataType>().ToDictionary(static type => type, static type => {
        string name = type switch { RobotDataType.P100 => "100", RobotDataType.P500 => "500", _ => type.ToString() };
        return ($"{name}RobotCreate.bytes", $"{name}RobotPlay.bytes");
    });

    public static void PlayRecord(RobotDataType selectType) { }
    public static void StopPlayRecord() { }
    public static void Update() { }
}

/// <summary>A place for tests that play the game by themselves.</summary>
public sealed class LC_QAAutoTestManager {
    public static LC_QAAutoTestManager Instance { get; } = new();
    public void Init() { }
}
