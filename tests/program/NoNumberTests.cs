/*
 * Hands NaN to whatever scripts can call or set, and demands a refusal that names it. The
 * constructor starts a headless app on a temporary folder; the test then walks the script types by
 * reflection and reaches their members through small Lua helpers. Try puts NaN into one parameter
 * at a time and Put into a field or property. Both pass the error text to Judge, which counts it
 * in refused or notes it in missed. None builds the bad value for a type, Good a harmless one, and
 * Thing supplies the object to call on.
 */
using System.Collections;
using System.Numerics;
using System.Reflection;
using System.Runtime.CompilerServices;
using Client.Base;
using Client.Game;
using Client.Scripts;
using Engine;
using Engine.Scenes;

namespace Client.Tests;

/// <summary>What 0/0 gives isn't let in, whichever function of the program a script hands it to.</summary>
public sealed class NoNumberTests : IDisposable {
    /// <summary>
    /// DeclaredOnly leaves an inherited member to the type that declares it, so it isn't tried
    /// again under each derived type.
    /// </summary>
    const BindingFlags open = BindingFlags.Public | BindingFlags.Static | BindingFlags.Instance | BindingFlags.DeclaredOnly;

    readonly string folder = Directory.CreateTempSubdirectory("run").FullName;
    readonly Dictionary<Type, object> things = [];
    readonly List<string> missed = [];
    int refused;

    public NoNumberTests() {
        App.Start(new AppOptions { Mode = AppMode.Headless, Identifier = Product.Identifier, PersistentFolder = folder, ShippedFolder = Run.Content });
        SceneLayers.Register();
        Areas.Join();
    }

    public void Dispose() {
        // The app stops before its persistent folder is deleted from under it.
        App.Stop();
        Directory.Delete(folder, true);
    }

    [Fact]
    public void No_function_and_no_member_takes_what_is_no_number() {
        using var env = new LuaEnv();
        // try gives an empty text when the act succeeds and the error's text when it fails, so no
        // error escapes into the walk. rawget ignores metatables: a method whose name isn't in the
        // class table itself is passed over.
        object?[] ways = env.DoString("""
            local function try(act, ...) local done, e = pcall(act, ...) return not done and tostring(e) or "" end
            return function(f, ...) return try(f, ...) end,
                function(o, key, value) return try(function() o[key] = value end) end,
                function(class, name) tostring(class) return rawget(class, name) end,
                function(...) return { ... } end, function() end
            """);
        var (call, set, find, list, nothing) = ((LuaFunction)ways[0]!, (LuaFunction)ways[1]!, (LuaFunction)ways[2]!, (LuaFunction)ways[3]!, ways[4]!);
        foreach (var type in ScriptTypes.All.Where(static t => !t.IsHidden && !t.Type.ContainsGenericParameters && !t.Type.IsEnum).ToList()) {
            object known = env.Global.Get<LuaTable>(type.Name)!;
            object? self = Thing(type.Type);
            bool isEngine = type.Type.Namespace!.StartsWith("Engine", StringComparison.Ordinal);
            foreach (var member in type.Type.GetMembers(open)) {
                // Scripts see engine members with a small first letter, so LookAt is asked for as
                // lookAt; names of other types stay as declared.
                string name = isEngine ? char.ToLowerInvariant(member.Name[0]) + member.Name[1..] : member.Name;
                // Property accessors and operators have special names and are skipped here;
                // setters are reached through their property below. For an instance method the
                // object goes first, as a colon call in Lua would pass it.
                if (member is MethodInfo { IsSpecialName: false, IsGenericMethod: false } method && find.Call(known, name) is [{ } function])
                    Try(method, method.IsStatic ? [] : [self], arguments => call.Call([function, .. arguments]));
                else if (member is ConstructorInfo maker && !type.IsValue && !typeof(Component).IsAssignableFrom(type.Type) && !type.Type.IsAbstract)
                    Try(maker, [], arguments => call.Call([known, .. arguments]));
                else if (member is FieldInfo { IsInitOnly: false, IsLiteral: false } field) Put(field.FieldType, field.IsStatic);
                else if (member is PropertyInfo { SetMethod: { IsPublic: true } setter } property && property.GetIndexParameters().Length == 0)
                    Put(property.PropertyType, setter.IsStatic);

                void Put(Type kind, bool isStatic) {
                    // Skipped are members of value types, instance members without an object to
                    // set them on, and kinds that can't hold NaN.
                    if (type.IsValue || !isStatic && self == null || None(kind) is not { } none) return;
                    Judge(set.Call(isStatic ? known : self, name, none), $"{type.Name}.{name}");
                }
            }

            void Try(MethodBase method, object?[] self, Func<object?[], object?[]> run) {
                var parameters = method.GetParameters();
                // [null] means an instance method whose object couldn't be had. A static method
                // passes an empty list and goes on.
                if (self is [null] || parameters.Any(static p => p.ParameterType.IsByRef || p.ParameterType.IsPointer || p.ParameterType.IsByRefLike)) return;
                for (int i = 0; i < parameters.Length; i++) {
                    var kind = parameters[i].ParameterType;
                    // A params array is judged by its element type, as a script lists the values
                    // themselves: for params float[] the argument is NaN, not a table with NaN in
                    // it.
                    if (None(parameters[i].IsDefined(typeof(ParamArrayAttribute)) ? kind.GetElementType()! : kind) is not { } none) continue;
                    // For (float, string, float) this runs twice, with NaN, "x", 1 and then 1,
                    // "x", NaN. One bad value per call shows which parameter let it in.
                    object?[] arguments = [.. self, .. parameters.Select((p, at) => at == i ? none : Good(p.ParameterType))];
                    string kinds = string.Join(", ", parameters.Select(static p => p.ParameterType.Name));
                    Judge(run(arguments), $"{type.Name}.{method.Name}({kinds}), value {i + 1}");
                }
            }
        }
        // The lower bound keeps the test from passing when the walk finds hardly anything to call.
        Assert.True(missed.Count == 0 && refused > 1500, $"{refused} refused it, but not these:\n{string.Join('\n', missed)}");

        // Other forms of the same name may be meant.
        void Judge(object?[] answer, string what) {
            string error = (string)answer[0]!;
            // The first two texts count as refusals. The two below count neither way, since the
            // value was never reached. Anything else is missed, including the empty text of a call
            // that succeeded.
            if (error.Contains("nan (0/0)", StringComparison.Ordinal) || error.Contains("none of its forms", StringComparison.Ordinal)) refused++;
            else if (!error.Contains("that can be set", StringComparison.Ordinal)
                && !error.Contains("has no object yet", StringComparison.Ordinal)) missed.Add($"{what}: {error}");
        }

        // No number where the type has any; none for types without.
        object? None(Type type) {
            type = Nullable.GetUnderlyingType(type) ?? type;
            if (type == typeof(float) || type == typeof(double) || type == typeof(decimal) || type == typeof(TimeSpan)) return double.NaN;
            // One table of four serves all these types: NaN stands second, so even a Vector2 reads
            // it.
            if (type == typeof(Vector2) || type == typeof(Vector3) || type == typeof(Vector4) || type == typeof(Quaternion))
                return list.Call(0, double.NaN, 0, 0)[0];
            // Collections are followed inwards: float[] gives { NaN } and float[][] gives { { NaN
            // } }.
            if (ElementOf(type) is { } element) return None(element) is { } inner ? list.Call(inner)[0] : null;
            if (ScriptTypes.Struct(type) == null) return null;
            // Only fields that are themselves float count, private ones too. The table is filled
            // with NaN throughout, so it doesn't matter which of its places a field is read from.
            return type.GetFields(BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.Instance).Any(static f => f.FieldType == typeof(float))
                ? list.Call([.. Enumerable.Repeat<object?>(double.NaN, 12)])[0] : null;
        }

        object? Good(Type type) {
            type = Nullable.GetUnderlyingType(type) ?? type;
            // This must come before the test for IEnumerable, which strings and byte arrays would
            // also meet.
            if (type == typeof(string) || type == typeof(byte[])) return "x";
            if (type == typeof(Type)) return "SceneObject";
            if (type == typeof(LuaFunction) || typeof(Delegate).IsAssignableFrom(type)) return nothing;
            if (type == typeof(LuaTable) || typeof(IEnumerable).IsAssignableFrom(type)) return list.Call()[0];
            if (type == typeof(object) || type == typeof(TimeSpan) || type == typeof(decimal) || type.IsPrimitive && type != typeof(bool)) return 1;
            // Enums and structs get their zero value; a class gets an object from Thing, or null
            // if there is none.
            return type.IsValueType ? Activator.CreateInstance(type) : Thing(type);
        }

        // A single type argument is required, so a Dictionary has no element here and gets no NaN.
        static Type? ElementOf(Type type) => type.IsArray ? type.GetElementType()
            : type.IsGenericType && type.GetGenericArguments() is [var only] && typeof(IEnumerable).IsAssignableFrom(type) ? only : null;
    }

    /// <summary>An object that was never made: nothing is called that would need more of it. None when there are no such objects.</summary>
    object? Thing(Type type) {
        if (things.TryGetValue(type, out object? known)) return known;
        // For an abstract class or interface, the first concrete type found in the loaded
        // assemblies stands in.
        var made = !type.IsAbstract ? type : AppDomain.CurrentDomain.GetAssemblies().Where(static a => !a.IsDynamic).SelectMany(static a => a.GetTypes())
            .FirstOrDefault(t => !t.IsAbstract && !t.ContainsGenericParameters && type.IsAssignableFrom(t));
        // The runtime refuses to make an uninitialized string, so that is ruled out beforehand.
        if (made == null || made == typeof(string) || type.IsValueType) return null;
        object thing = RuntimeHelpers.GetUninitializedObject(made);
        // A finalizer would otherwise run on fields that no constructor has set.
        GC.SuppressFinalize(thing);
        return things[type] = thing;
    }
}
