namespace ZkQS;

/// <summary>What the quality system consists of, by number.</summary>
public enum QS_ModuleType { QS_RenderLevel, QS_FightDisplayLevel, QS_Stability, QS_Profier }

/// <summary>A part of the quality system.</summary>
public class QS_ModuleBase {
    public virtual void Init() { }
    public virtual void UnInit() { }
}

/// <summary>Keeps its place among the modules; scripts look it up.</summary>
public sealed class QS_Stability : QS_ModuleBase;

/// <summary>Holds what is known of slow frames.</summary>
public sealed class QS_Profier : QS_ModuleBase {
    public QS_Profier_Jank? m_kJank;

    public override void Init() => m_kJank = new();
}

/// <summary>Slow frames.</summary>
public sealed class QS_Profier_Jank {
    public readonly int[] m_kLast3FrameData = new int[3];
}
