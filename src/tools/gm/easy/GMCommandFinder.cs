/*
 * Turns types into sorted groups of commands by reflection. Find goes through the methods of the
 * given types and passes the marked ones to Read, which prepares the instance and the start values
 * or returns null to leave that command out. AllTypes supplies the types when none are registered.
 */
using System.Reflection;
using Engine;
using Engine.Scenes;

namespace Client.Tools;

/// <summary>Finds the functions that are marked as commands.</summary>
static class GMCommandFinder {
    const BindingFlags All = BindingFlags.Static | BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.FlattenHierarchy;

    /// <summary>Groups and commands by their names.</summary>
    public static List<GMCommandGroup> Find(IEnumerable<Type> types) {
        var groups = new Dictionary<string, GMCommandGroup>();
        foreach (var type in types) {
            if (type.IsInterface || type.Namespace?.StartsWith("System", StringComparison.Ordinal) == true) continue;
            foreach (var method in type.GetMethods(All)) {
                if (method.GetCustomAttribute<GMCommandAttribute>() is not { } marker || Read(type, method, marker) is not { } command) continue;
                // Groups go by the name without the namespace, so classes of the same name in two
                // namespaces share one group.
                if (!groups.TryGetValue(type.Name, out var group)) groups[type.Name] = group = new() { ClassName = type.Name };
                group.Commands.Add(command);
            }
        }
        foreach (var group in groups.Values) group.Commands = [.. group.Commands.OrderBy(static c => c.Name, StringComparer.Ordinal)];
        return [.. groups.Values.OrderBy(static g => g.ClassName, StringComparer.Ordinal)];
    }

    /// <summary>Every class of the program.</summary>
    public static IEnumerable<Type> AllTypes() => AppDomain.CurrentDomain.GetAssemblies().SelectMany(static assembly => {
        // An assembly whose types cannot all be loaded adds none, and the scan goes on with the
        // others.
        try { return assembly.GetTypes(); } catch (ReflectionTypeLoadException) { return []; }
    });

    static GMCommandData? Read(Type type, MethodInfo method, GMCommandAttribute marker) {
        var command = new GMCommandData {
            Name = marker.Name, Description = marker.Description, Method = method, DeclaringType = type, Parameters = [.. method.GetParameters()]
        };
        if (!method.IsStatic) {
            // A component is looked up among those in the scenes at the time of the scan. Other
            // classes get a new object for each command, so two commands of such a class share no
            // instance fields.
            if (type.IsSubclassOf(typeof(Component))) command.Instance = Scene.FindAll<Component>().Find(type.IsInstanceOfType);
            else try { command.Instance = Activator.CreateInstance(type); } catch (Exception) {
                Log.Warning($"无法创建{type.Name}的实例，跳过方法{method.Name}");
                return null;
            }
        }
        // One unmarked parameter drops the whole command. This keeps the three parameter lists
        // equally long, as they are read by the same index.
        foreach (var parameter in command.Parameters) {
            if (parameter.GetCustomAttribute<GMParamAttribute>() is not { } look) {
                Log.Warning($"GM命令 {command.Name} 的参数 {parameter.Name} 缺少GMParamAttribute标记，已跳过该命令");
                return null;
            }
            command.ParameterAttributes.Add(look);
            // Int and Selection both start at 0, which for a selection is its first option.
            command.ParameterValues.Add(look.ParamType switch { GMParamType.Bool => false, GMParamType.Float => 0f, GMParamType.String => "", _ => 0 });
        }
        return command;
    }
}
