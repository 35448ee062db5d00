using System.Collections;
using System.Linq.Expressions;
using System.Numerics;
using System.Reflection;
using System.Runtime.CompilerServices;
using System.Text.RegularExpressions;
using Client.Base;
using Client.Content;
using Client.Hud;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Tests;

/// <summary>Whatever serves one user after another is as new for the next one. All kinds are found here by themselves.</summary>
public sealed partial class UsedAgainTests : IDisposable {
    const BindingFlags Own = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;

    // What may differ from a new one: class and field, and why it harms nobody.
    static readonly Dictionary<string, string> exceptions = new() {
        ["EngineObject.Id"] = "each has its own",
        ["MJ_JobWorker.m_iGuid"] = "each use has its own",
        ["FastPriorityQueueNode"] = "the queue sets it when it comes in",
        ["Counting"] = "it never goes into a pool",
    };

    readonly Run run = new();

    public void Dispose() => run.Dispose();

    [Fact]
    public void Records_are_as_new() {
        run.Start();
        var kinds = Types().Where(static t => !t.IsAbstract && !t.ContainsGenericParameters && t.GetConstructor(Own, []) != null
            && !typeof(EngineObject).IsAssignableFrom(t)
            && (typeof(IRenewed).IsAssignableFrom(t) || typeof(IPool).IsAssignableFrom(t) || typeof(IActionObjectPool).IsAssignableFrom(t) || typeof(IRecycle).IsAssignableFrom(t)));
        var left = new SortedDictionary<string, string>();
        int count = 0;
        foreach (var kind in kinds) {
            object used = Activator.CreateInstance(kind, true)!, fresh = Activator.CreateInstance(kind, true)!;
            Spoil(used);
            // As their pools do.
            if (used is IPool pooled) {
                (pooled as IDisposable)?.Dispose();
                pooled.Revive();
            }
            if (used is IActionObjectPool acting) {
                acting.Release();
                acting.Get();
                ((IActionObjectPool)fresh).Get();
            }
            else if (used is IRecycle recycled) recycled.Recycle();
            else (used as IRenewed)?.Renew();
            new Comparison(left).Compare(used, fresh);
            count++;
        }
        Assert.True(count > 25, $"only {count} kinds were found");
        Tell(left);
    }

    static void Tell(SortedDictionary<string, string> left) => Assert.True(left.Count == 0, "The next user gets what the last one has left in:\n" + string.Join("\n", left.Select(static one => $"{one.Key}: {one.Value}")));

    static IEnumerable<Type> Types() => AppDomain.CurrentDomain.GetAssemblies().Where(IsOurs).SelectMany(static a => a.GetTypes());

    static bool IsOurs(Assembly a) => a.GetCustomAttribute<AssemblyCompanyAttribute>()?.Company == a.GetName().Name && a != typeof(UsedAgainTests).Assembly;

    // ---- a careless user ----

    static void Spoil(object thing) {
        if (thing is Component { SceneObject: var o } component) {
            component.Enabled = !component.Enabled;
            if (component is Transform place) {
                (place.LocalPosition, place.LocalRotation, place.LocalScale) = (new(7, 8, 9), new(0, 1, 0, 0), new(2));
                (o.Name, o.Tag, o.Layer) = ("mine", "mine", 7);
                if (place.Parent != null && place.SiblingIndex == 0) place.SiblingIndex = place.Parent.ChildCount - 1;
            }
        }
        for (var type = thing.GetType(); type != null && IsOurs(type.Assembly) && type != typeof(Component) && type != typeof(Transform); type = type.BaseType)
            foreach (var member in type.GetMembers(BindingFlags.Instance | BindingFlags.Public | BindingFlags.DeclaredOnly)) {
                try {
                    if (member is FieldInfo { IsInitOnly: false } field) field.SetValue(thing, Other(field.FieldType, field.GetValue(thing)));
                    else if (member is PropertyInfo { CanRead: true, SetMethod.IsPublic: true } property && property.GetIndexParameters().Length == 0)
                        property.SetValue(thing, Other(property.PropertyType, property.GetValue(thing)));
                    else if ((member is FieldInfo f ? f.GetValue(thing) : (member as PropertyInfo)?.GetMethod?.Invoke(thing, null)) is IList { IsFixedSize: false } list)
                        if (list.Count > 0) list.Clear(); else list.Add(Other(list.GetType().GenericTypeArguments[0], null));
                } catch (Exception e) when (e is TargetInvocationException or NotSupportedException or ArgumentException or TargetParameterCountException) { }       // it refuses
            }
    }

    static object? Other(Type type, object? now) {
        if (type == typeof(string)) return now + "mine";
        if (type == typeof(bool)) return !(bool)(now ?? false);
        if (type.IsEnum) return Enum.GetValues(type).Cast<object>().LastOrDefault(value => !value.Equals(now)) ?? now;
        if (type == typeof(float)) return (float)(now ?? 0f) + 1;
        if (type == typeof(double)) return (double)(now ?? 0d) + 1;
        if (type.IsPrimitive && type != typeof(nint) && type != typeof(nuint) && type != typeof(char)) return Convert.ChangeType(Convert.ToInt64(now ?? 0) + 1 & 127, type);
        if (type == typeof(Vector2)) return (Vector2)(now ?? default(Vector2)) + Vector2.One;
        if (type == typeof(Vector3)) return (Vector3)(now ?? default(Vector3)) + Vector3.One;
        if (type == typeof(Vector4)) return (Vector4)(now ?? default(Vector4)) + Vector4.One;
        if (type == typeof(Colour)) return new Colour(0.1f, 0.2f, 0.3f, 0.4f) is var mine && mine.Equals(now) ? Colour.White : mine;
        if (typeof(Delegate).IsAssignableFrom(type) && !type.IsAbstract && type.GetMethod("Invoke") is { } call)
            return now != null ? null : Expression.Lambda(type, Expression.Default(call.ReturnType),
                call.GetParameters().Select(static p => Expression.Parameter(p.ParameterType))).Compile();
        if (type.IsValueType) return now;
        if (now is not (null or EngineObject)) return now is IList { IsFixedSize: false, Count: > 0 } && type.GetConstructor([]) != null ? Activator.CreateInstance(type) : now;
        if (now != null) return null;
        if (type == typeof(SceneObject)) return new SceneObject("mine");
        if (type == typeof(Transform)) return new SceneObject("mine").Transform;
        if (type.IsArray) return Array.CreateInstance(type.GetElementType()!, 1);
        return type.IsAbstract || typeof(Component).IsAssignableFrom(type) || type.GetConstructor([]) == null ? null : Activator.CreateInstance(type);
    }

    // ---- all that it holds, beside a new one ----

    sealed class Comparison(SortedDictionary<string, string> left) {
        const int Deepest = 12;

        readonly HashSet<object> seen = new(ReferenceEqualityComparer.Instance);
        readonly Dictionary<object, string> inUsed = new(ReferenceEqualityComparer.Instance), inFresh = new(ReferenceEqualityComparer.Instance);
        int depth;

        public void Compare(object used, object fresh) {
            if (used is not SceneObject) { Members(used, fresh); return; }
            Place((SceneObject)used, "", inUsed);
            Place((SceneObject)fresh, "", inFresh);
            var others = inFresh.ToDictionary(static pair => pair.Value, static pair => pair.Key);
            foreach (var (one, path) in inUsed)
                if (others.Remove(path, out var other) && other.GetType() == one.GetType()) Members(one, other);
                else left.TryAdd($"{one.GetType().Name} too many", $"{fresh}");
            foreach (var other in others.Values) left.TryAdd($"{other.GetType().Name} too few", $"{fresh}");
        }

        static void Place(SceneObject o, string path, Dictionary<object, string> into) {
            into[o] = path;
            int number = 0;
            foreach (var component in o.GetAll<Component>()) into[component] = $"{path}:{number++}";
            for (int i = 0; i < o.Transform.ChildCount; i++) Place(o.Transform.Child(i).SceneObject, $"{path}/{i}", into);
        }

        // Of the engine only what others see: how it works inside is its own affair. Of all others every field.
        void Members(object used, object fresh) {
            if (!seen.Add(used) || ++depth > Deepest) return;
            for (var type = used.GetType(); type != null && IsOurs(type.Assembly); type = type.BaseType) {
                bool isEngine = type.Assembly == typeof(EngineObject).Assembly;
                if (exceptions.ContainsKey(type.Name) || isEngine && !type.IsVisible) continue;
                foreach (var member in type.GetMembers(isEngine ? BindingFlags.Instance | BindingFlags.Public | BindingFlags.DeclaredOnly : Own)) {
                    string name = member.Name[0] == '<' ? member.Name[1..member.Name.IndexOf('>')] : member.Name, full = $"{type.Name.Split('`')[0]}.{name}";
                    if (exceptions.ContainsKey(full) || IsKept(member) || name != member.Name && type.GetProperty(name, Own) is { } shown && IsKept(shown)) continue;
                    object? a, b;
                    if (member is FieldInfo { FieldType.IsPointer: false } field) (a, b) = (field.GetValue(used), field.GetValue(fresh));
                    else if (isEngine && member is PropertyInfo { CanRead: true, PropertyType: { IsPointer: false, IsByRefLike: false } } property
                        && property.GetIndexParameters().Length == 0) {
                        try { (a, b) = (property.GetValue(used), property.GetValue(fresh)); } catch (TargetInvocationException) { continue; }
                    } else continue;
                    if (!Same(a, b)) left.TryAdd(full, $"{Text(a)}, new {Text(b)}   ({(used as EngineObject)?.Name})");
                }
            }
            depth--;
        }

        static bool IsKept(MemberInfo member) => member.IsDefined(typeof(KeptAttribute));

        static string Text(object? value) => value switch {
            null => "none", string text => $"\"{text}\"", ICollection all => $"{all.Count} in a {value.GetType().Name}",
            _ => value.ToString() is { Length: < 80 } text ? text : value.GetType().Name
        };

        bool Same(object? a, object? b) {
            if (ReferenceEquals(a, b)) return true;
            if (a is EngineObject gone && !gone.Alive()) a = null;
            if (b is EngineObject other && !other.Alive()) b = null;
            if (a == null || b == null) return a == b;
            if (inUsed.TryGetValue(a, out string? path)) return inFresh.TryGetValue(b, out string? twin) && path == twin;
            if (a.GetType() != b.GetType()) return false;
            if (a is Delegate first && b is Delegate second) return first.Method == second.Method;
            if (a is string || a.GetType().IsPrimitive || a.GetType().IsEnum) return a.Equals(b);
            if (a is ShaderValues values) return Told(values) == Told((ShaderValues)b);
            if (a is EngineObject one) return a is Asset && one.Name == ((EngineObject)b).Name;         // made for each of them
            if (a is ICollection) {
                var (all, others) = (((IEnumerable)a).Cast<object?>().ToList(), ((IEnumerable)b).Cast<object?>().ToList());
                return all.Count == others.Count && all.Zip(others).All(pair => Same(pair.First, pair.Second));
            }
            if (a is ITuple tuple) {
                for (int i = 0; i < tuple.Length; i++) if (!Same(tuple[i], ((ITuple)b)[i])) return false;
                return true;
            }
            if (!IsOurs(a.GetType().Assembly)) return !a.GetType().IsValueType || a.Equals(b);          // of the base library: locks, tokens, and the like
            if (a.GetType().IsValueType) return a.Equals(b)
                || a.GetType().GetFields(Own).All(field => field.FieldType.IsPointer || Same(field.GetValue(a), field.GetValue(b)));
            Members(a, b);                                                  // tells by itself
            return true;
        }

        // All names that anybody has set, with their values.
        static string Told(ShaderValues values) {
            var entries = (IEnumerable)typeof(ShaderValues).GetField("entries", Own)!.GetValue(values)!;
            uint[] numbers = (uint[])typeof(ShaderValues).GetField("numbers", Own)!.GetValue(values)!;
            var told = new SortedSet<string>();
            foreach (object entry in entries) {
                object Of(string name) => entry.GetType().GetField(name, Own)!.GetValue(entry)!;
                told.Add($"{Of("Id")} {string.Join(' ', numbers.AsSpan((int)Of("Start"), (int)Of("Count")).ToArray())} {(Of("Object") as EngineObject)?.Name}");
            }
            return string.Join('\n', told) + string.Join(' ', values.Keywords.Order());
        }
    }
}
