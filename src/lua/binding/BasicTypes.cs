/*
 * Supplies the metamethods that let scripts turn host objects into text and call host delegates.
 * FillObject and FillDelegate register the native entry points with a ClassFiller; Lua calls these
 * with its state, and they push one result and return 1. Exceptions go to LuaEnv.Raise, because
 * none may cross the unmanaged boundary.
 */
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using static Client.Scripts.Lua;

namespace Client.Scripts;

/// <summary>What all objects can do in scripts, and what callbacks of the host can.</summary>
static unsafe class BasicTypes {
    public static void FillObject(ClassFiller c) => c.Method("__tostring", &ObjectText);

    public static void FillDelegate(ClassFiller c) => c.Method("__call", &Invoke);

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int ObjectText(nint state) {
        try {
            Push.Text(state, ObjectTranslator.At(state, 1)?.ToString() ?? "none");
            return 1;
        } catch (Exception e) { return LuaEnv.Raise(state, e, 1); }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Invoke(nint state) {
        try {
            var callback = Read.Owner<Delegate>(state);
            var parameters = callback.Method.GetParameters();
            // For an Action<int> closed over a static method (object, int) this is 2 - 1 = 1, so
            // only the int is read from the script.
            int first = parameters.Length - callback.GetType().GetMethod("Invoke")!.GetParameters().Length;  // a closed static method has one more
            var arguments = new object?[parameters.Length - first];
            // Stack place 1 holds the delegate itself, so the script's arguments start at 2.
            for (int i = 0; i < arguments.Length; i++) arguments[i] = Read.As(state, i + 2, parameters[i + first].ParameterType);
            // DynamicInvoke wraps what the callback throws, which is why the handler below prefers
            // the inner exception.
            Push.Any(state, callback.DynamicInvoke(arguments));
            return 1;
        } catch (Exception e) { return LuaEnv.Raise(state, e.InnerException ?? e, 1); }
    }
}
