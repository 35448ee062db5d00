using System.Collections.Concurrent;
using System.Reflection;

namespace Client.Scripts;

public sealed partial class LuaFunction {
    static readonly ConcurrentDictionary<Type, MethodInfo> calls = new();

    /// <summary>The function as a delegate of a type that is only known while this runs. The same function gives equal delegates.</summary>
    internal Delegate ToDelegate(Type type) => Delegate.CreateDelegate(type, this, calls.GetOrAdd(type, Find));

    static MethodInfo Find(Type type) {
        var invoke = type.GetMethod("Invoke")!;
        var types = invoke.GetParameters().Select(static p => p.ParameterType).ToList();
        bool asks = invoke.ReturnType != typeof(void);
        if (asks) types.Add(invoke.ReturnType);
        var form = typeof(LuaFunction).GetMethods()
            .FirstOrDefault(m => m.Name == (asks ? nameof(Ask) : nameof(Run)) && m.GetGenericArguments().Length == types.Count);
        if (form == null || types.Any(static t => t.IsByRef)) throw new NotSupportedException($"A script function can't serve as {type.Name}");
        return types.Count == 0 ? form : form.MakeGenericMethod([.. types]);
    }
}
