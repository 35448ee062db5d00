/*
 * Connects changes of properties with the methods that want to hear of them. Compile wraps a
 * reflected method in a delegate of one common shape, which casts the root and each value to what
 * the method declares. Invoke looks up the callback by the root's runtime type and the field path,
 * and runs it.
 */
using System.Linq.Expressions;
using System.Reflection;
using Kestrix.Logging;

namespace Kestrix.Property.Common;

delegate void PropertyCallback(object root, object obj, PNotify op, object? old, object? now, object? key);

static class PropertyCallbacks {
    /// <summary>Runs the method that the root's class declares for the path, if it does.</summary>
    public static void Invoke(object root, string fieldPath, object obj, PNotify op, object? old, object? now, object? key, string logTail) {
        var callbacks = TypePropertyCallbackCache.GetPropertyCallbacks(root.GetType()).OnMethodDescriptorMap;
        // The path must match a key of the map exactly; having no callback is an ordinary case.
        if (!callbacks.TryGetValue(fieldPath, out PropertyCallbackDescriptor? callback)) return;
        try {
            callback.Callback(root, obj, op, old, now, key);
        } catch (Exception e) {
            Log.Exception(e, $"OnFieldChanged Exception - fieldPath:{fieldPath}{logTail}");
            // Logged here because the path is known here, then passed on, so the caller's work
            // breaks off too.
            throw;
        }
    }

    /// <summary>Calls the method with each value as its parameter's type; a missing value becomes that type's own nothing.</summary>
    public static PropertyCallback Compile(MethodInfo method) {
        Type[] types = [typeof(object), typeof(object), typeof(PNotify), typeof(object), typeof(object), typeof(object)];
        ParameterExpression[] given = [.. types.Select(type => Expression.Parameter(type))];
        ParameterInfo[] declared = method.GetParameters();
        // One fewer than given, since the root becomes the instance that the method is called on.
        if (declared.Length != given.Length - 1)
            throw new TargetParameterCountException($"{method.DeclaringType}.{method.Name} must have five parameters to hear of properties");
        IEnumerable<Expression> arguments = declared.Select((parameter, i) => {
            Type type = parameter.ParameterType;
            // Index i + 1 skips the root. A boxed value must have exactly the parameter's type: a
            // boxed int doesn't unbox to long.
            Expression value = Expression.Convert(given[i + 1], type);
            if (given[i + 1].Type != typeof(object) || !type.IsValueType) return value;
            // Unboxing null would throw, so an int parameter gets 0 when, say, there is no key.
            return Expression.Condition(Expression.Equal(given[i + 1], Expression.Constant(null)), Expression.Default(type), value);
        });
        MethodCallExpression call = Expression.Call(Expression.Convert(given[0], method.DeclaringType!), method, arguments);
        // The void block drops whatever the method returns.
        return Expression.Lambda<PropertyCallback>(Expression.Block(typeof(void), call), given).Compile();
    }
}
