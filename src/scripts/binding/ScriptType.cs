using System.Collections.Frozen;
using static Client.Scripts.Lua;

namespace Client.Scripts;

/// <summary>A class of the host as scripts see it. The generated part of <see cref="Exports"/> makes one for each.</summary>
sealed unsafe class ScriptType(string name, Type type, ScriptType? baseType, delegate*<ClassFiller, void> fill,
    delegate*<nint, object, void> put = null, delegate*<nint, int, object> take = null) {
    static readonly Dictionary<Type, ScriptType> nearest = [];
    static FrozenDictionary<string, Type>? byName;

    public string Name => name;
    public Type Type => type;
    public ScriptType? Base => baseType;
    /// <summary>A struct, which travels as a table of its fields.</summary>
    public bool IsValue => put != null;
    /// <summary>Not a global: scripts meet it only in objects.</summary>
    public bool IsHidden { get; init; }
    public int Index { get; private set; }

    public void Fill(ClassFiller filler) => fill(filler);

    /// <summary>A struct onto the stack.</summary>
    public void Put(nint state, object value) => put(state, value);

    /// <summary>A struct out of a table.</summary>
    public object Take(nint state, int index) => take(state, index);

    public static bool IsPrepared => nearest.Count > 0;

    /// <summary>Once a process.</summary>
    public static void Prepare() {
        for (int i = 0; i < Exports.Types.Length; i++) {
            var type = Exports.Types[i];
            type.Index = i;
            nearest[type.Type] = type;
        }
    }

    /// <summary>An exported struct; none for anything else.</summary>
    public static ScriptType? Struct(Type type) => nearest.TryGetValue(type, out var found) && found.IsValue ? found : null;

    /// <summary>The exported class that describes an object best.</summary>
    public static ScriptType Of(object value) {
        var type = value.GetType();
        return nearest.TryGetValue(type, out var found) ? found : nearest[type] = Search(value);
    }

    /// <summary>A class by the name that scripts use.</summary>
    public static Type? Find(string name) {
        byName ??= Exports.Types.ToFrozenDictionary(static t => t.Name, static t => t.Type);
        return byName.GetValueOrDefault(name) ?? Engine.StoredType.Find(name)?.Type;
    }

    static ScriptType Search(object value) {
        for (var t = value.GetType(); t != null && t != typeof(object); t = t.BaseType)
            if (nearest.TryGetValue(t, out var found)) return found;
        return nearest[value switch {
            Delegate => typeof(Delegate),
            System.Collections.IDictionary => typeof(System.Collections.IDictionary),
            System.Collections.IList => typeof(System.Collections.IList),
            _ => typeof(object)
        }];
    }
}

/// <summary>Puts the members of a class into the tables that wait for them on the stack.</summary>
readonly unsafe struct ClassFiller(nint state, int @class) {
    public void Method(string name, delegate* unmanaged[Cdecl]<nint, int> function) => Set(@class, name, function);
    public void Getter(string name, delegate* unmanaged[Cdecl]<nint, int> function) => Set(@class + 3, name, function);
    public void Setter(string name, delegate* unmanaged[Cdecl]<nint, int> function) => Set(@class + 4, name, function);
    public void StaticGetter(string name, delegate* unmanaged[Cdecl]<nint, int> function) => Set(@class + 5, name, function);
    public void StaticSetter(string name, delegate* unmanaged[Cdecl]<nint, int> function) => Set(@class + 6, name, function);

    public void Constructor(delegate* unmanaged[Cdecl]<nint, int> function) {
        Pop(state);
        lua_pushcclosure(state, function, 0);
    }

    public void Constant(string name, object value) {
        Push.Text(state, name);
        Push.Any(state, value);
        lua_rawset(state, @class);
    }

    void Set(int table, string name, delegate* unmanaged[Cdecl]<nint, int> function) {
        Push.Text(state, name);
        lua_pushcclosure(state, function, 0);
        lua_rawset(state, table);
    }
}
