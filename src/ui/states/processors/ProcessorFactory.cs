/*
 * Finds the classes marked with SwitcherProcessorAttribute by reflection and makes instances of
 * them by their stored names. The table is built once, on first use or by Initialize, and answers
 * all later questions.
 */
using System.Reflection;
using Engine;

namespace Client.UI;

/// <summary>Makes the keeper of a property by the name of the property.</summary>
static class ProcessorFactory {
    static Dictionary<string, Type>? processorTypes;

    static Dictionary<string, Type> Types => processorTypes ??= Collect();

    /// <summary>Collects them before the first panel needs one.</summary>
    public static void Initialize() => _ = Types;

    /// <summary>None when there is no such property.</summary>
    public static ISwitcherProcessor? Create(string? typeName) {
        // An empty and an unknown name both warn and give null, so callers must check. A marked
        // class needs a public constructor without parameters and the interface, or this line
        // throws.
        if (string.IsNullOrEmpty(typeName)) Log.Warning("[ProcessorFactory] TypeName为空");
        else if (Types.TryGetValue(typeName, out var type)) return (ISwitcherProcessor)Activator.CreateInstance(type)!;
        else Log.Warning($"[ProcessorFactory] 未找到类型为 {typeName} 的Processor");
        return null;
    }

    /// <summary>
    /// A copy, so that callers can't alter the table.
    /// </summary>
    public static Dictionary<string, Type> GetAllProcessorTypes() => new(Types);

    public static bool HasProcessor(string typeName) => Types.ContainsKey(typeName);

    public static SwitcherProcessorAttribute? GetAttributeForType(string typeName) =>
        Types.TryGetValue(typeName, out var type) ? type.GetCustomAttribute<SwitcherProcessorAttribute>() : null;

    /// <summary>
    /// Of two classes with the same name the first one found stays, and the other is only reported.
    /// </summary>
    static Dictionary<string, Type> Collect() {
        var found = new Dictionary<string, Type>();
        foreach (var type in typeof(ProcessorFactory).Assembly.GetTypes())
            if (type.GetCustomAttribute<SwitcherProcessorAttribute>() is { } name && !found.TryAdd(name.TypeName, type))
                Log.Warning($"[ProcessorFactory] 重复的TypeName: {name.TypeName} ({type.Name})");
        Log.Info($"[ProcessorFactory] 初始化完成，注册了 {found.Count} 个Processor");
        return found;
    }
}
