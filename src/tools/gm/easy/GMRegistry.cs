using Engine;

namespace Client.Tools;

/// <summary>Which classes have commands for the window.</summary>
public static class GMRegistry {
    public static void Initialize() {
        Log.Info("[GMRegistry] 开始注册GM命令类型...");
        EasyGMTool.RegisterGMTypes([typeof(EasyGMTool), typeof(GMManager), typeof(GMCallback)]);
    }

    // For the commands of games that have such.
    public static void RegisterPlayerCommands() { }
    public static void RegisterBattleCommands() { }
    public static void RegisterSystemCommands() { }
}
