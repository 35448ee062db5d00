using Engine;

namespace ZkQS;

/// <summary>How well the game looks on this machine. Scripts start it and choose the level.</summary>
public sealed class QS_QualitySystem {
    static QS_QualitySystem? instance;

    readonly Dictionary<int, QS_ModuleBase> m_QualitySystemDic = [];
    int m_iDriverDetialLevel = -1;

    public static QS_QualitySystem Instance => instance ??= new();

    /// <summary>Makes the modules; once until <see cref="UnInit"/>.</summary>
    public void Init() {
        m_iDriverDetialLevel = (int)QS_DevicesLevel.GetInstance().GetQualityLevel();
        m_QualitySystemDic.Add((int)QS_ModuleType.QS_Stability, new QS_Stability());
        m_QualitySystemDic.Add((int)QS_ModuleType.QS_RenderLevel, new QS_RenderLevel());
        m_QualitySystemDic.Add((int)QS_ModuleType.QS_Profier, new QS_Profier());
        foreach (var module in m_QualitySystemDic.Values) module.Init();
    }

    public void UnInit() {
        foreach (var module in m_QualitySystemDic.Values) module.UnInit();
        m_QualitySystemDic.Clear();
    }

    /// <summary>A module by its number; none before <see cref="Init"/>.</summary>
    public QS_ModuleBase? GetQSType(int type) => m_QualitySystemDic.GetValueOrDefault(type);

    public T? GetQSType<T>(int type) where T : QS_ModuleBase => (T?)GetQSType(type);

    public void SetDriverDetialLevel(int level) {
        m_iDriverDetialLevel = level;
        QS_DevicesLevel.GetInstance().SetHardwareLevel(level);
    }

    public int GetDriverDetialLevel() => m_iDriverDetialLevel == -1
        ? m_iDriverDetialLevel = (int)QS_DevicesLevel.GetInstance().GetQualityLevel()
        : m_iDriverDetialLevel;

    public void Update() => GetQSType<QS_RenderLevel>((int)QS_ModuleType.QS_RenderLevel)?.UpdateRenderScaleInterpolation();

    /// <summary>The number of the platform.</summary>
    public static int GetPlatform() => (int)App.Device.Platform;
}
