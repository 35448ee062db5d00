using System.Collections.Concurrent;
using System.Reflection;

namespace Engine.Scenes;

/// <summary>The callbacks of components, as a set.</summary>
[Flags]
enum ComponentCalls {
    None = 0, Created = 1, Enabled = 2, Start = 4, FixedStep = 8, Update = 16, LateUpdate = 32, Gui = 64, Disabled = 128,
    Destroyed = 256, ParentChanged = 512, ChildrenChanged = 1024, Paused = 2048, Focused = 4096, Quit = 8192
}

/// <summary>What is known of a component class: its place in the order, and which callbacks it has. Asked once a class.</summary>
sealed class ComponentKind {
    static readonly ConcurrentDictionary<Type, ComponentKind> all = new();

    public readonly int Order;
    public readonly ComponentCalls Has;
    readonly Type type;

    /// <summary>What content files keep of it.</summary>
    public StoredType Stored => field ??= StoredType.Of(type);

    /// <summary>Its events.</summary>
    public StoredMember[] Events => field ??= [.. Stored.Members.Where(static m => m.Type.IsAssignableTo(typeof(StoredCalls)))];

    /// <summary>Its fields for callbacks, which whoever uses it sets.</summary>
    public FieldInfo[] Callbacks => field ??= [.. CallbacksOf(type)];

    static IEnumerable<FieldInfo> CallbacksOf(Type? type) {
        for (; type != null && type != typeof(Component); type = type.BaseType)
            foreach (var one in type.GetFields(BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly))
                if (!one.IsInitOnly && one.FieldType.IsSubclassOf(typeof(Delegate))) yield return one;
    }

    public static ComponentKind Of(Type type) => all.GetOrAdd(type, static t => new(t));

    ComponentKind(Type type) {
        this.type = type;
        Order = type.GetCustomAttribute<CallOrderAttribute>()?.Order ?? 0;
        foreach (var callback in Enum.GetValues<ComponentCalls>()) {
            if (callback == ComponentCalls.None) continue;
            var method = type.GetMethod("On" + callback, BindingFlags.Instance | BindingFlags.NonPublic | BindingFlags.Public,
                callback is ComponentCalls.Paused or ComponentCalls.Focused ? [typeof(bool)] : []);
            if (method?.DeclaringType != typeof(Component)) Has |= callback;
        }
    }
}
