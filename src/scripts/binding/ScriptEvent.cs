using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Client.Scripts;

/// <summary>An event of the host in scripts: <c>App.memoryLow:add(function() … end)</c>.</summary>
sealed unsafe class ScriptEvent(object owner, Action<nint> add, Action<nint> remove) {
    public static void Fill(ClassFiller c) {
        c.Method("add", &Add);
        c.Method("remove", &Remove);
    }

    static int Add(nint state) {
        var notice = Read.Owner<ScriptEvent>(state);
        notice.add(state);
        LuaEnv.Of(state).OnListening(notice, state);
        return 0;
    }

    static int Remove(nint state) {
        var notice = Read.Owner<ScriptEvent>(state);
        notice.remove(state);
        LuaEnv.Of(state).OnLeaving(notice, state);
        return 0;
    }

    readonly Action<nint> add = add, remove = remove;

    /// <summary>The object that has the event, or the class.</summary>
    public object Owner { get; } = owner;

    /// <summary>Takes out the listener that lies at the second place of the stack.</summary>
    public void Leave(nint state) => remove(state);

    /// <summary>There is a new one for each use in a script.</summary>
    public bool IsSameAs(ScriptEvent other) => Owner == other.Owner && remove.Method == other.remove.Method;
}
