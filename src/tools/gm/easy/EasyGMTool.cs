/*
 * Keeps the commands for a window, narrows them by a search and runs one of them. OnStart lets
 * GMRegistry register its types, has GMCommandFinder read the marked methods from them and begins
 * with an unfiltered list. FilterCommands rebuilds the shown list from the full one, and Select
 * and Selected go by positions in the shown one. ExecuteCommand converts the stored parameter
 * values and calls the method by reflection. The marked methods at the end are found the same way,
 * as GMRegistry registers this class too.
 */
using System.Globalization;
using System.Reflection;
using Client.Scripts;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;
using Vexmoor.ZkAsset;

namespace Client.Tools;

/// <summary>A window with all functions that are marked as commands: find one, fill in its parameters, run it.</summary>
public sealed partial class EasyGMTool : Component {
    static readonly List<Type> s_kRegisteredTypes = [];

    /// <summary>
    /// A search puts new group objects into m_kFilteredGroups, but the GMCommandData in them stay
    /// the same, so values filled in for a command outlast it.
    /// </summary>
    List<GMCommandGroup> m_kGmGroups = [], m_kFilteredGroups = [];
    /// <summary>
    /// Positions in m_kFilteredGroups, not in m_kGmGroups; -1 means nothing is chosen.
    /// </summary>
    int m_iSelectedGroupIndex = -1, m_iSelectedCommandIndex = -1;
    string m_kSearchText = "";

    // ---- who has commands ----

    public static void RegisterGMType(Type type) { if (!s_kRegisteredTypes.Contains(type)) s_kRegisteredTypes.Add(type); }
    public static void RegisterGMTypes(IEnumerable<Type> types) { foreach (var type in types) RegisterGMType(type); }
    public static int GetRegisteredTypeCount() => s_kRegisteredTypes.Count;

    protected override void OnCreated() => CalculateScaleFactor();

    protected override void OnEnabled() => ToolAccess.Admits(this);

    protected override void OnStart() {
        InitializeWindowRect();
        // Has to come before the scan, which goes through all loaded assemblies if no type is
        // registered by then.
        GMRegistry.Initialize();
        ScanAndGroupGMCommands();
        m_kFilteredGroups = [.. m_kGmGroups];
    }

    void ScanAndGroupGMCommands() {
        m_kGmGroups.Clear();
        if (s_kRegisteredTypes.Count > 0) Log.Info($"[EasyGMTool] 使用注册模式，共 {s_kRegisteredTypes.Count} 个类型");
        else Log.Warning("[EasyGMTool] 使用扫描模式（性能较差，建议使用 RegisterGMType 注册类型）");
        m_kGmGroups = GMCommandFinder.Find(s_kRegisteredTypes.Count > 0 ? s_kRegisteredTypes : GMCommandFinder.AllTypes());
    }

    // ---- search and choice ----

    internal IReadOnlyList<GMCommandGroup> Groups => m_kFilteredGroups;

    internal GMCommandData? Selected => m_kFilteredGroups.ElementAtOrDefault(m_iSelectedGroupIndex)?.Commands.ElementAtOrDefault(m_iSelectedCommandIndex);

    internal void Select(int group, int command) => (m_iSelectedGroupIndex, m_iSelectedCommandIndex) = (group, command);

    /// <summary>
    /// Shows what has a text in its name, its description or the name of its class. The chosen command stays chosen as long as it is among that.
    /// </summary>
    internal void FilterCommands(string text) {
        // Read before the list is replaced, because the two positions point to something else
        // afterwards.
        var chosen = Selected;
        m_kSearchText = text;
        // A search starts from the full list, so a shorter text brings commands back. It builds
        // new groups, because cutting down Commands in the old ones would shrink the full list
        // too.
        m_kFilteredGroups = text.Length == 0 ? [.. m_kGmGroups] : [.. m_kGmGroups
            .Select(group => new GMCommandGroup {
                ClassName = group.ClassName,
                Commands = group.Commands.FindAll(c => Has(c.Name) || Has(c.Description) || Has(group.ClassName))
            })
            .Where(static group => group.Commands.Count > 0)];
        int at = chosen == null ? -1 : m_kFilteredGroups.FindIndex(group => group.Commands.Contains(chosen));
        // If the chosen command is gone, none is chosen, and the group position stays where it
        // still fits: 3 stays 3 among 5 groups, becomes 0 with 2 groups left and -1 with none.
        if (at >= 0) Select(at, m_kFilteredGroups[at].Commands.IndexOf(chosen!));
        else Select(m_kFilteredGroups.Count == 0 ? -1 : m_iSelectedGroupIndex >= m_kFilteredGroups.Count ? 0 : m_iSelectedGroupIndex, -1);

        bool Has(string where) => where.Contains(text, StringComparison.OrdinalIgnoreCase);
    }

    // ---- running ----

    public void ExecuteCommand(GMCommandData command) {
        string name = $"{command.DeclaringType.Name}.{command.Name}";
        try {
            object?[] arguments = [.. command.Parameters.Select((parameter, i) => Fit(command.ParameterValues[i], parameter.ParameterType))];
            command.Method.Invoke(command.Instance, arguments);
            Log.Info("成功执行GM命令: " + name);
        } catch (Exception e) {
            // Invoke wraps what the method throws; the inner exception has the message and stack
            // of the command itself.
            if (e is TargetInvocationException { InnerException: { } inner }) e = inner;
            Log.Error($"执行GM命令 {name} 失败: {e.Message}\n{e.StackTrace}");
        }
    }

    /// <summary>
    /// The invariant culture reads "1.5" alike under all system languages. An enum may come as a
    /// name or as a number, and types not named here are passed on unchanged.
    /// </summary>
    static object? Fit(object? value, Type type) =>
        type == typeof(int) || type == typeof(float) || type == typeof(bool) ? Convert.ChangeType(value, type, CultureInfo.InvariantCulture)
        : type == typeof(string) ? Convert.ToString(value, CultureInfo.InvariantCulture)
        : type.IsEnum ? Enum.Parse(type, Convert.ToString(value, CultureInfo.InvariantCulture)!) : value;

    // ---- its own commands ----

    [GMCommand("测试Shader全量WarmUp", "点击执行测试Shader全量WarmUp")]
    void ShaderKeywordMatchMode() {
        double start = Time.Real;
        PreLoadBundleManager.Instance.WarmUpShader();
        Asset.BuiltIn<ShaderVariants>("Shader/WarmUp")?.Prepare().Finish();
        Log.Error($"WarmUpShader Use Time {(float)(Time.Real - start)}s");
    }

    [GMCommand("测试命令", "这是一个测试用的GM命令，用于演示功能")]
    void TestCommand(
        [GMParam("是否显示消息", GMParamType.Bool)] bool showMessage, [GMParam("消息内容", GMParamType.String)] string message,
        [GMParam("重复次数", GMParamType.Int)] int repeatCount,
        [GMParam("间隔时间(秒)", GMParamType.Float)] float interval, [GMParam("消息类型", GMParamType.Selection, "普通", "警告", "错误")] int messageTypeIndex) {
        if (!showMessage || messageTypeIndex is < 0 or > 2) return;
        var kind = messageTypeIndex switch { 0 => LogKind.Info, 1 => LogKind.Warning, _ => LogKind.Error };
        for (int i = 1; i <= repeatCount; i++) Log.Write(kind, $"[{i}] {message}");
    }

    /// <summary>
    /// The order has to match the options of ItemSelectionExample, since the chosen position is the
    /// index here: 1 gives 剑 with 2002.
    /// </summary>
    static readonly (string Name, int Id)[] items = [("药水", 1001), ("剑", 2002), ("盾", 3003), ("弓箭", 4004)];

    [GMCommand("物品选择示例", "演示Selection参数返回序号的用法，选择物品并输出对应的ID")]
    void ItemSelectionExample([GMParam("选择物品", GMParamType.Selection, "药水", "剑", "盾", "弓箭")] int itemIndex) {
        // As uint, -1 becomes 4294967295, so one comparison refuses negative positions and those
        // from 4 on.
        if ((uint)itemIndex >= (uint)items.Length) {
            Log.Error("无效的物品选择");
            return;
        }
        var (name, id) = items[itemIndex];
        Log.Info("你选择了: " + name);
        Log.Info($"物品序号: {itemIndex}");
        Log.Info($"物品ID: {id}");
    }
}
