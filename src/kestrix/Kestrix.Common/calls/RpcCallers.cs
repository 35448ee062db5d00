/*
 * Builds a delegate for one method that reads its arguments into typed variables in parameter
 * order, calls it, and then reports the call if a bot listener is set. Compile assembles this as
 * an expression tree, and RpcMethodDescriptor keeps the result. Through the reading index,
 * BaseEntity.Call learns whether an exception came from the arguments or from the method.
 */
using System.Linq.Expressions;
using System.Reflection;
using MessagePack;

namespace Kestrix.Common;

/// <summary>
/// Reads a method's arguments and calls it. The context, if there is one, becomes the first argument. While arguments are read,
/// <paramref name="reading"/> is the index of the one that comes next; once the method runs it is -1.
/// </summary>
delegate void RpcCaller(object target, ref MessagePackReader reader, object? context, ref int reading, string name);

/// <summary>Compiles the callers of methods, so that a call by name costs little more than the call itself.</summary>
static class RpcCallers {
    /// <summary>
    /// Found by name alone, so an overload of Read would make this lookup ambiguous.
    /// </summary>
    static readonly MethodInfo read = typeof(RpcArgument).GetMethod(nameof(RpcArgument.Read))!;
    static readonly MethodInfo readText = typeof(MessagePackReader).GetMethod(nameof(MessagePackReader.ReadString))!;
    static readonly MethodInfo observe = Static(nameof(Observe));
    static readonly MethodInfo decoded = Static(nameof(Decoded));

    public static RpcCaller Compile(MethodInfo method) {
        ParameterExpression target = Expression.Parameter(typeof(object));
        ParameterExpression reader = Expression.Parameter(typeof(MessagePackReader).MakeByRefType());
        ParameterExpression context = Expression.Parameter(typeof(object));
        ParameterExpression reading = Expression.Parameter(typeof(int).MakeByRefType());
        ParameterExpression name = Expression.Parameter(typeof(string));
        List<Expression> body = [];
        ParameterInfo[] parameters = method.GetParameters();
        ParameterExpression[] arguments = [.. parameters.Select(parameter => Expression.Variable(parameter.ParameterType))];
        for (int i = 0; i < arguments.Length; i++) {
            Type type = arguments[i].Type;
            Expression value = type == typeof(string) ? Expression.Call(reader, readText) : Expression.Call(read.MakeGenericMethod(type), reader);
            // OnCallMicroServiceImpl passes an empty buffer when there is no response data. The
            // reader is then at its end, and the second parameter gets its default, such as null
            // or 0, instead of a failed read.
            if (i == 1 && arguments[0].Type == typeof(CallServiceContext)) {      // a call that failed brings no answer
                value = Expression.Condition(Expression.Property(reader, nameof(MessagePackReader.End)), Expression.Default(type), value);
            }
            if (i == 0) {
                // A context fills the first parameter without touching the reader: for (context,
                // int, string) the int is the first value read. If the context is null, the first
                // parameter is read like the others.
                value = Expression.Condition(Expression.Equal(context, Expression.Constant(null)), value, Expression.Convert(context, arguments[0].Type));
            } else {
                // Set before the read, so that a failure names the right parameter. Index 0 needs
                // no assignment, because BaseEntity.Call starts at 0.
                body.Add(Expression.Assign(reading, Expression.Constant(i)));
            }
            body.Add(Expression.Assign(arguments[i], value));
        }
        // From here on BaseEntity.Call rethrows exceptions; before this, it logs and drops those
        // that no HostileMessageException is behind.
        body.Add(Expression.Assign(reading, Expression.Constant(-1)));
        body.Add(Expression.Call(decoded, name));
        body.Add(Expression.Call(Expression.Convert(target, method.DeclaringType!), method, arguments));
        // This node is evaluated only inside the condition below, so the array and the boxing cost
        // nothing while nobody listens.
        Expression observed = Expression.NewArrayInit(typeof(object), arguments.Select(argument => Expression.Convert(argument, typeof(object))));
        PropertyInfo isListening = typeof(BotListener).GetProperty(nameof(BotListener.IsListening), BindingFlags.Static | BindingFlags.NonPublic)!;
        body.Add(Expression.IfThen(Expression.Property(null, isListening), Expression.Call(observe, target, name, observed)));
        return Expression.Lambda<RpcCaller>(Expression.Block(arguments, body), target, reader, context, reading, name).Compile();
    }

    static MethodInfo Static(string name) => typeof(RpcCallers).GetMethod(name, BindingFlags.Static | BindingFlags.NonPublic)!;

    /// <summary>
    /// Runs between the last read and the method, where the profiler's decoding phase ends and its
    /// invoking phase begins. BaseEntity.Call reports the outer two events.
    /// </summary>
    static void Decoded(string method) {
        if (FrameworkProfiler.Profiler == null) return;
        FrameworkProfiler.Tell(method, static (profiler, method) => profiler.AfterDeserializeRpcParam(method));
        FrameworkProfiler.Tell(method, static (profiler, method) => profiler.BeforeInvokeRpc(method));
    }

    /// <summary>
    /// The listener is told of an entity, so a component's call is reported under its owner.
    /// </summary>
    static void Observe(object target, string method, object?[] arguments) =>
        BotListener.Tell(target as BaseEntity ?? ((BaseComponent)target).GetOwner()!, method, arguments);
}
