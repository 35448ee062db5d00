using Engine;

namespace Client.Scripts;

/// <summary>All classes that scripts see. The list of this assembly is there from the beginning; each area above adds its own at the start.</summary>
static class ScriptTypes {
    static readonly List<ScriptType> all = [];
    static readonly List<ScriptType[]> lists = [];
    static readonly Dictionary<Type, ScriptType> exported = [], nearest = [];
    static readonly Dictionary<Type, List<ScriptType>> more = [];
    static readonly Dictionary<string, ScriptType> byName = [];

    static ScriptTypes() {
        Add(BasicTypes.Types);
        Add(Exports.Types);
    }

    public static List<ScriptType> All => all;

    /// <summary>For states that are open already.</summary>
    public static event Action<ScriptType[]>? Added;

    /// <summary>Adds the list of an area; one that is there stays as it is.</summary>
    public static void Add(ScriptType[] types) {
        if (lists.Contains(types)) return;
        foreach (var type in types)
            if (!type.IsMore && byName.TryGetValue(type.Name, out var other))
                throw new InvalidOperationException(
                    $"Scripts would see both {other.Type} and {type.Type} as \"{type.Name}\": give one of them another name in its list");
        lists.Add(types);
        foreach (var type in types) {
            if (type.IsMore) {
                if (!more.TryGetValue(type.Type, out var parts)) more[type.Type] = parts = [];
                parts.Add(type);
                continue;
            }
            type.Index = all.Count;
            all.Add(type);
            exported[type.Type] = byName[type.Name] = type;
        }
        nearest.Clear();
        Added.Tell(types);
    }

    /// <summary>The entry of exactly this class.</summary>
    public static ScriptType? Exact(Type type) => exported.GetValueOrDefault(type);

    /// <summary>An exported struct; none for anything else.</summary>
    public static ScriptType? Struct(Type type) => exported.TryGetValue(type, out var found) && found.IsValue ? found : null;

    /// <summary>The exported class that describes an object best.</summary>
    public static ScriptType Of(object value) {
        var type = value.GetType();
        return nearest.TryGetValue(type, out var found) ? found : nearest[type] = Search(value);
    }

    /// <summary>The class whose members it has too.</summary>
    public static ScriptType? BaseOf(ScriptType type) =>
        type.IsValue || type.Type == typeof(object) ? null : Above(type.Type.BaseType) ?? exported[typeof(object)];

    /// <summary>Members that other lists add to a class.</summary>
    public static IReadOnlyList<ScriptType> MoreOf(ScriptType type) => more.TryGetValue(type.Type, out var parts) ? parts : [];

    /// <summary>A class by the name that scripts use.</summary>
    public static Type? Find(string name) => byName.GetValueOrDefault(name)?.Type ?? Engine.StoredType.Find(name)?.Type;

    static ScriptType Search(object value) => Above(value.GetType()) ?? exported[value switch {
        Delegate => typeof(Delegate),
        System.Collections.IDictionary => typeof(System.Collections.IDictionary),
        System.Collections.IList => typeof(System.Collections.IList),
        _ when IsSet(value.GetType()) => typeof(System.Collections.IEnumerable),
        _ => Array.Find(value.GetType().GetInterfaces(), static i => exported.TryGetValue(i, out var known) && !known.IsHidden) ?? typeof(object)
    }];

    static bool IsSet(Type type) => Array.Exists(type.GetInterfaces(), static i => i.IsGenericType && i.GetGenericTypeDefinition() == typeof(IReadOnlySet<>));

    static ScriptType? Above(Type? type) {
        for (var t = type; t != null && t != typeof(object); t = t.BaseType)
            if (exported.TryGetValue(t, out var found)) return found;
        return null;
    }
}
