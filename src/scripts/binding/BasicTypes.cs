/*
 * Covers whole families of host objects with one script type each, and turns host delegates into
 * Lua functions and back. WrapDelegate closes the native function Invoke over the handle of a
 * delegate. When a script calls the result, Invoke takes the delegate out of that upvalue, reads
 * the arguments by its parameter types and pushes what it returns.
 */
using System.Collections;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using static Client.Scripts.Lua;

namespace Client.Scripts;

/// <summary>What all objects can do in scripts, and what callbacks of the host can.</summary>
static unsafe class BasicTypes {
    public static ScriptType[] Types { get; } = [
        new("object", typeof(object), &FillObject) { IsHidden = true },
        new("list", typeof(IList), &Collections.FillList) { IsHidden = true },
        new("dictionary", typeof(IDictionary), &Collections.FillDictionary) { IsHidden = true },
        new("set", typeof(IEnumerable), &Collections.FillSet) { IsHidden = true },
        new("callback", typeof(Delegate), &FillDelegate) { IsHidden = true },
        new("event", typeof(ScriptEvent), &ScriptEvent.Fill) { IsHidden = true }
    ];

    static void FillObject(ClassFiller c) => c.Method("__tostring", &ObjectText);

    static void FillDelegate(ClassFiller c) { }

    static readonly nint invoke = (nint)(delegate* unmanaged[Cdecl]<nint, int>)&Invoke;

    /// <summary>Makes a function out of the handle of a callback that lies on top.</summary>
    public static void WrapDelegate(nint state) => lua_pushcclosure(state, (delegate* unmanaged[Cdecl]<nint, int>)invoke, 1);

    /// <summary>The callback behind such a function; none for any other value.</summary>
    public static Delegate? DelegateAt(nint state, int index) {
        // Wrapped callbacks are recognised by the address of their C function, so WrapDelegate and
        // this test must go by the same field.
        if (lua_type(state, index) != Function || lua_tocfunction(state, index) != invoke) return null;
        lua_getupvalue(state, index, 1);
        var found = ObjectTranslator.At(state, -1) as Delegate;
        Pop(state);
        return found;
    }

    static int ObjectText(nint state) {
        Push.Text(state, ObjectTranslator.At(state, 1)?.ToString() ?? "none");
        return 1;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Invoke(nint state) {
        try {
            var callback = (Delegate)ObjectTranslator.At(state, Registry - 1)!;
            var parameters = callback.Method.GetParameters();
            // With a static method of two parameters behind a delegate that takes one, first is 2
            // - 1 = 1, and the script's argument 1 is read as parameters[1].
            int first = parameters.Length - callback.GetType().GetMethod("Invoke")!.GetParameters().Length;  // a closed static method has one more
            var arguments = new object?[parameters.Length - first];
            for (int i = 0; i < arguments.Length; i++) arguments[i] = Read.As(state, i + 1, parameters[i + first].ParameterType);
            // DynamicInvoke wraps what the callback throws, so the catch raises the inner
            // exception if there is one.
            Push.Any(state, callback.DynamicInvoke(arguments));
            return 1;
        } catch (Exception e) { return LuaEnv.Raise(state, e.InnerException ?? e); }
    }
}
