using Client.Scripts;
using Engine;
using Vexmoor.Base;

namespace Client.Tools;

/// <summary>The panels of game masters hang on it, and it keeps them fresh while they are open.</summary>
public sealed class GMManager : SingletonBehaviour<GMManager> {
    /// <summary>Where the panels lie among all canvases.</summary>
    public enum GMLayer : uint { Level1 = 30010, Level2 = 30011 }

    /// <summary>A parameter of a command: its kind, and its texts.</summary>
    public sealed class GMSBItemData {
        public int type;
        public string[]? data;
    }

    /// <summary>An entry in a list of commands.</summary>
    public sealed class GMCommand {
        public int _type;
        public string? _name, _funcName;
        public GMSBItemData[]? _params;
    }

    public sealed class CmdList { public GMCommand[]? cmd; }

    public bool m_bEnabled = true;

    /// <summary>What the console shows.</summary>
    internal RecentLog Recent { get; } = new();

    public void Init(bool bEnabled) => m_bEnabled = bEnabled;

    protected override void OnCreated() { if (ToolAccess.IsOn) Recent.Begin(); }

    protected override void OnDestroyed() {
        Recent.End();
        base.OnDestroyed();
    }

    protected override void OnUpdate() {
        if (!m_bEnabled) return;
        if (ConsolePanel.IsOpen()) ConsolePanel.Instance.Update();
        if (GMProfilerPanel.IsOpen()) GMProfilerPanel.Instance.Update();
    }

    [GMCommand("内存-分配器", "开启/关闭 MemoryBufferFactory FSNI 内存统计")]
    public static void EanbleMemoryDebugViewer([GMParam("是否开启", GMParamType.Bool)] bool bActive) =>
        Log.Warning("[GM] 内存统计功能仅在 Editor 或 Development Build 中可用");
}
