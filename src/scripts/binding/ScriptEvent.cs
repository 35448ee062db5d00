using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Client.Scripts;

/// <summary>An event of the host in scripts: <c>App.memoryLow:add(function() … end)</c>.</summary>
sealed unsafe class ScriptEvent(Action<nint> add, Action<nint> remove) {
    public static void Fill(ClassFiller c) {
        c.Method("add", &Add);
        c.Method("remove", &Remove);
    }

    static int Add(nint state) {
        Read.Owner<ScriptEvent>(state).add(state);
        return 0;
    }

    static int Remove(nint state) {
        Read.Owner<ScriptEvent>(state).remove(state);
        return 0;
    }

    readonly Action<nint> add = add, remove = remove;
}
