using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Client.Scripts;

/// <summary>An event of the host in scripts: <c>App.memoryLow:add(function() … end)</c>.</summary>
sealed unsafe class ScriptEvent(Action<nint> add, Action<nint> remove) {
    public static void Fill(ClassFiller c) {
        c.Method("add", &Add);
        c.Method("remove", &Remove);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Add(nint state) {
        try {
            Read.Owner<ScriptEvent>(state).add(state);
            return 0;
        } catch (Exception e) { return LuaEnv.Raise(state, e, 1); }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Remove(nint state) {
        try {
            Read.Owner<ScriptEvent>(state).remove(state);
            return 0;
        } catch (Exception e) { return LuaEnv.Raise(state, e, 1); }
    }

    readonly Action<nint> add = add, remove = remove;
}
