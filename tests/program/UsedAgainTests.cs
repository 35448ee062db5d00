/*
 * Looks for state that one user of a reused object leaves to the next. Records and template copies
 * follow the same path: Spoil changes what it can, the object goes back as its pool would take it,
 * and Comparison sets it beside a new one, member by member. Differences gather under
 * "class.field", where the first one found for a name is kept, and Tell fails with the whole list.
 * Kinds are found by reflection, so a new one is tested without being named here; a field that may
 * differ needs an entry in exceptions or the Kept attribute.
 */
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
    /// <summary>
    /// DeclaredOnly limits a search to the one class that is asked, private members included; to
    /// reach inherited fields the caller has to climb BaseType, as Members does.
    /// </summary>
    const BindingFlags Own = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;

    // What may differ from a new one: class and field, and why it harms nobody.
    static readonly Dictionary<string, string> exceptions = new() {
        ["RD_GfxLayer_Particle_Baked.renderComp"] = "looked for when it is first needed",
        ["EngineObject.Id"] = "each has its own",
        ["MJ_JobWorker.m_iGuid"] = "each use has its own",
        ["FastPriorityQueueNode"] = "the queue sets it when it comes in",
        ["Counting"] = "it never goes into a pool",
        ["Transform.PoseVersion"] = "it counts changes",
        ["Transform.SiblingIndex"] = "others come and go",
        ["ParticleEmitter.Count"] = "particles come by chance",
        ["RD_Renderer.m_fWinkElapsedInterval"] = "eyes blink by chance",
        ["RD_VisibleBase.m_stepOutCount"] = "by chance, so that not all have their turn in the same frame",
        ["RD_Visible_UniversalAnimator.m_iSplitFrame"] = "the same",
        ["RD_VisibleBase.m_ShadowIndex"] = "its place among the shadows",
        ["RD_Gfx.gfxHandleId"] = "each use has its own",
        ["Sway.swung"] = "the frame in which it did",
        ["RD_FakerPointLight"] = "lamps notice by themselves that they have changed",
        ["SoundObject too many"] = "the sound engine marks what has sounded",
        ["ParticleRenderer.Bounds"] = "they are round the particles",
        ["ParticleRenderer.LocalBounds"] = "the same",
        ["Light.Bake"] = "the scene tells its sun",
        ["RD_Gfx.gfxFinalScore"] = "worked out anew whenever there are too many particles",
        ["RuntimeInspector"] = "it lists anew what there is, each second",
        ["ShakingAnimData"] = "each shake is another one",
        ["UIAnimator.args"] = "a place for what is worked out",
        ["UIAnimator.eases"] = "the same",
        ["UIAnimTrigger.lastRequest"] = "it counts",
        ["UIAnimatorTotalCommander.plays"] = "the same",
        ["UIAnimTrigger_Base.timer"] = "each has its own",
        ["UIAnimTrigger_Base.playNow"] = "made when it is first needed",
        ["PuppetGraphic.Mesh"] = "its picture keeps its room once it was larger",
        ["UIGraphicSwitch.processors"] = "read when they are first needed",
        ["UIGraphicSwitch.isProcessorsInitialized"] = "the same",
    };

    readonly Run run = new();

    public void Dispose() => run.Dispose();

    [Fact]
    public void Records_are_as_new() {
        run.Start();
        // A kind counts if it can be made without arguments, even by a private constructor, and
        // has one of four interfaces for being used again. Engine objects are left out; they are
        // tested as parts of template copies.
        var kinds = Types().Where(static t => !t.IsAbstract && !t.ContainsGenericParameters && t.GetConstructor(Own, []) != null
            && !typeof(EngineObject).IsAssignableFrom(t)
            && (typeof(IRenewed).IsAssignableFrom(t) || typeof(IPool).IsAssignableFrom(t)
                || typeof(IActionObjectPool).IsAssignableFrom(t) || typeof(IRecycle).IsAssignableFrom(t)));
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
            // An IPool comes through here as well, so a kind with several of these interfaces
            // takes more than one way back. The new one must Get too, or what Get sets would look
            // like something left behind.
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

    [Fact]
    public void Copies_of_templates_are_as_new() {
        run.Start();
        var left = new SortedDictionary<string, string>();
        int count = 0;
        // Of those that only differ by a number, as the pieces of the coast do, one.
        var names = File.ReadLines(Path.Combine(Run.Content, "game.list")).Skip(1).Select(static line => line.Split(' ')[1])
            .Where(static name => name.EndsWith(".prefab", StringComparison.Ordinal)).DistinctBy(static name => Number().Replace(name, "#"));
        foreach (string name in names) {
            count++;
            // Up to three tries, as the running game may take the returned copy first. A false
            // from Compare leads to the next try; only the third one, with tries at 1, is written
            // down.
            for (int tries = 3; tries > 0 && !Compare(name, left); tries--) if (tries == 1) left.TryAdd(name, "doesn't come back");
        }
        Assert.True(count > 100, $"only {count} templates were found");
        Tell(left);
    }

    /// <summary>
    /// Turns the pool's callback into a plain result by running frames until it has come. The copy
    /// may be null even then: a filled got only says that there is an answer.
    /// </summary>
    static (SceneObject? Copy, long Id) Take(string name) {
        (SceneObject?, long)? got = null;
        UT_PrefabPoolManager.Instance.AllocAsyncToSceneNode(UT_PrefabPoolManager.PrefabType.PT_MODEL, name, (copy, id) => got = (copy, id));
        Assert.True(App.RunUntil(() => got != null), name);
        return got!.Value;
    }

    // False when somebody else has got the one that was given back: a game runs here.
    static bool Compare(string name, SortedDictionary<string, string> left) {
        var pool = UT_PrefabPoolManager.Instance;
        var (first, id) = Take(name);
        if (first == null) return true;
        foreach (var one in first.GetAllBelow<Component>(true)) Spoil(one);
        App.RunFrames(1);
        pool.DeallocByID(UT_PrefabPoolManager.PrefabType.PT_MODEL, id, false);
        App.RunFrames(1);
        Time.Scale = 0;                                 // else what moves has moved on between the two
        App.RunFrames(2);                               // what has its turn in every second frame, such as pictures that face the camera, has had the last one
        // The order matters: the first Take should bring back the copy just returned, and while
        // that one is held the second has to bring another.
        var (used, usedId) = Take(name);
        var (fresh, freshId) = Take(name);
        App.RunFrames(3);
        // What is still on its way to one of them comes: only what stays different counts.
        SortedDictionary<string, string> differs = [];
        // Looks up to ten times, two frames apart, and empties the list before each look, so that
        // only the last one counts. If used is not first, the loop doesn't run, nothing is
        // reported, and the false at the end asks for another try.
        for (int looks = 0; looks < 10 && used == first; looks++) {
            differs.Clear();
            new Comparison(differs).Compare(used, fresh!);
            if (differs.Count == 0) break;
            App.RunFrames(2);
        }
        foreach (var (what, how) in differs) left.TryAdd(what, how);
        Time.Scale = 1;
        foreach (long mine in (long[])[usedId, freshId]) pool.DeallocByID(UT_PrefabPoolManager.PrefabType.PT_MODEL, mine, true);
        return used == first;
    }

    /// <summary>
    /// Makes names equal that differ only by a number, with or without an m before it: coast_m12
    /// and coast_7 both become coast_#, and DistinctBy keeps the first.
    /// </summary>
    [GeneratedRegex("m?[0-9]+")] private static partial Regex Number();

    static void Tell(SortedDictionary<string, string> left) => Assert.True(left.Count == 0,
        "The next user gets what the last one has left in:\n" + string.Join("\n", left.Select(static one => $"{one.Key}: {one.Value}")));

    static IEnumerable<Type> Types() => AppDomain.CurrentDomain.GetAssemblies().Where(IsOurs).SelectMany(static a => a.GetTypes());

    /// <summary>
    /// The SDK enters the assembly's own name as company when a project sets none, so equality
    /// marks the projects built that way and leaves out the base library.
    /// </summary>
    static bool IsOurs(Assembly a) => a.GetCustomAttribute<AssemblyCompanyAttribute>()?.Company == a.GetName().Name && a != typeof(UsedAgainTests).Assembly;

    // ---- a careless user ----

    static void Spoil(object thing) {
        // The engine's share of a component is changed by hand, as the climb below stops before
        // Component and Transform. The Transform also stands for its scene object, whose name, tag
        // and layer change with it.
        if (thing is Component { SceneObject: var o } component) {
            component.Enabled = !component.Enabled;
            if (component is Transform place) {
                (place.LocalPosition, place.LocalRotation, place.LocalScale) = (new(7, 8, 9), new(0, 1, 0, 0), new(2));
                (o.Name, o.Tag, o.Layer) = ("mine", "mine", 7);
                if (place.Parent != null && place.SiblingIndex == 0) place.SiblingIndex = place.Parent.ChildCount - 1;
            }
        }
        // Takes from each class only what it declares itself, so that an inherited member doesn't
        // come up again with every derived class; a bool turned over twice would be back where it
        // was.
        for (var type = thing.GetType(); type != null && IsOurs(type.Assembly) && type != typeof(Component) && type != typeof(Transform); type = type.BaseType)
            foreach (var member in type.GetMembers(BindingFlags.Instance | BindingFlags.Public | BindingFlags.DeclaredOnly)) {
                try {
                    // A writable field or property gets another value. A list that can't be
                    // replaced is changed in place: cleared if it holds something, else given one
                    // item. Only public members are touched, those that any user can reach.
                    if (member is FieldInfo { IsInitOnly: false } field) field.SetValue(thing, Other(field.FieldType, field.GetValue(thing)));
                    else if (member is PropertyInfo { CanRead: true, SetMethod.IsPublic: true } property && property.GetIndexParameters().Length == 0)
                        property.SetValue(thing, Other(property.PropertyType, property.GetValue(thing)));
                    else if ((member is FieldInfo f ? f.GetValue(thing)
                        : (member as PropertyInfo)?.GetMethod?.Invoke(thing, null)) is IList { IsFixedSize: false } list)
                        if (list.Count > 0) list.Clear(); else list.Add(Other(list.GetType().GenericTypeArguments[0], null));
                } catch (Exception e) when (e is TargetInvocationException or NotSupportedException or ArgumentException or TargetParameterCountException) {
                    // It refuses.
                }
            }
    }

    /// <summary>
    /// Gives a value unlike now where it can make one, and otherwise now itself, which spoils
    /// nothing. The order counts: the structs it knows come before IsValueType, which leaves the
    /// remaining ones as they are.
    /// </summary>
    static object? Other(Type type, object? now) {
        if (type == typeof(string)) return now + "mine";
        if (type == typeof(bool)) return !(bool)(now ?? false);
        if (type.IsEnum) return Enum.GetValues(type).Cast<object>().LastOrDefault(value => !value.Equals(now)) ?? now;
        if (type == typeof(float)) return (float)(now ?? 0f) + 1;
        if (type == typeof(double)) return (double)(now ?? 0d) + 1;
        // Adds 1 and keeps the low seven bits, so the result fits even an sbyte and differs from
        // the old value: 5 becomes 6, 127 becomes 0, 200 becomes 73.
        if (type.IsPrimitive && type != typeof(nint) && type != typeof(nuint) && type != typeof(char))
            return Convert.ChangeType(Convert.ToInt64(now ?? 0) + 1 & 127, type);
        if (type == typeof(Vector2)) return (Vector2)(now ?? default(Vector2)) + Vector2.One;
        if (type == typeof(Vector3)) return (Vector3)(now ?? default(Vector3)) + Vector3.One;
        if (type == typeof(Vector4)) return (Vector4)(now ?? default(Vector4)) + Vector4.One;
        if (type == typeof(Colour)) return new Colour(0.1f, 0.2f, 0.3f, 0.4f) is var mine && mine.Equals(now) ? Colour.White : mine;
        // A delegate that is set is taken away; a missing one is replaced by a compiled method
        // with the same parameters that returns the default value.
        if (typeof(Delegate).IsAssignableFrom(type) && !type.IsAbstract && type.GetMethod("Invoke") is { } call)
            return now != null ? null : Expression.Lambda(type, Expression.Default(call.ReturnType),
                call.GetParameters().Select(static p => Expression.Parameter(p.ParameterType))).Compile();
        if (type.IsValueType) return now;
        // For objects that are not the engine's: a filled list gives way to an empty one, anything
        // else stays. An engine object passes on to the next line and is dropped; after that now
        // is null.
        if (now is not (null or EngineObject))
            return now is IList { IsFixedSize: false, Count: > 0 } && type.GetConstructor([]) != null ? Activator.CreateInstance(type) : now;
        if (now != null) return null;
        if (type == typeof(SceneObject)) return new SceneObject("mine");
        if (type == typeof(Transform)) return new SceneObject("mine").Transform;
        if (type.IsArray) return Array.CreateInstance(type.GetElementType()!, 1);
        return type.IsAbstract || typeof(Component).IsAssignableFrom(type) || type.GetConstructor([]) == null ? null : Activator.CreateInstance(type);
    }

    // ---- all that it holds, beside a new one ----

    sealed class Comparison(SortedDictionary<string, string> left) {
        const int Deepest = 12;

        /// <summary>
        /// By reference, not by Equals: two objects that are equal must both be looked at, and one
        /// that is met again, as in a circle of references, is not entered twice.
        /// </summary>
        readonly HashSet<object> seen = new(ReferenceEqualityComparer.Instance);
        readonly Dictionary<object, string> inUsed = new(ReferenceEqualityComparer.Instance), inFresh = new(ReferenceEqualityComparer.Instance);
        EngineObject? owner;
        int depth;

        public void Compare(object used, object fresh) {
            // A record has no tree, so both path tables stay empty for it. For scene objects both
            // trees are placed before the first Members, since Same looks up references in the two
            // tables.
            if (used is not SceneObject) { Members(used, fresh); return; }
            Place((SceneObject)used, "", inUsed);
            Place((SceneObject)fresh, "", inFresh);
            var others = inFresh.ToDictionary(static pair => pair.Value, static pair => pair.Key);
            // Pairs what stands at the same path. Remove takes the partner out even if its class
            // differs, so such a pair is not told a second time as too few.
            foreach (var (one, path) in inUsed)
                if (others.Remove(path, out var other) && other.GetType() == one.GetType()) Members(one, other);
                else if (!exceptions.ContainsKey($"{one.GetType().Name} too many")) left.TryAdd($"{one.GetType().Name} too many", $"{fresh}");
            foreach (var other in others.Values) left.TryAdd($"{other.GetType().Name} too few", $"{fresh}");
        }

        /// <summary>
        /// The path is made of positions: "/0/2:1" is the second component on the third child of
        /// the root's first child, and the root itself is "".
        /// </summary>
        static void Place(SceneObject o, string path, Dictionary<object, string> into) {
            into[o] = path;
            int number = 0;
            foreach (var component in o.GetAll<Component>()) into[component] = $"{path}:{number++}";
            for (int i = 0; i < o.Transform.ChildCount; i++) Place(o.Transform.Child(i).SceneObject, $"{path}/{i}", into);
        }

        // Of the engine only what others see: how it works inside is its own affair. Of all others every field.
        void Members(object used, object fresh) {
            if (!seen.Add(used) || ++depth > Deepest) return;
            var before = owner;
            // Remembers the nearest engine object on the way down, so that a difference deep
            // inside a record still says whose it is.
            owner = used as EngineObject ?? owner;
            for (var type = used.GetType(); type != null && IsOurs(type.Assembly); type = type.BaseType) {
                bool isEngine = type.Assembly == typeof(EngineObject).Assembly;
                if (exceptions.ContainsKey(type.Name) || isEngine && !type.IsVisible) continue;
                foreach (var member in type.GetMembers(isEngine ? BindingFlags.Instance | BindingFlags.Public | BindingFlags.DeclaredOnly : Own)) {
                    // The field behind an auto property has its name in angle brackets, and only
                    // the inside is kept; a generic class loses its parameter count. So Size in
                    // Pool`1 becomes "Pool.Size", the form that exceptions uses.
                    string name = member.Name[0] == '<' ? member.Name[1..member.Name.IndexOf('>')] : member.Name, full = $"{type.Name.Split('`')[0]}.{name}";
                    // An entry may name the declaring class or the object's own class, so that a
                    // single derived class can be excepted. Where a name was cut, the property is
                    // asked for Kept too, since the attribute stands there and not on the field.
                    if (exceptions.ContainsKey(full) || exceptions.ContainsKey($"{used.GetType().Name}.{name}") || IsKept(member) || name != member.Name
                        && type.GetProperty(name, Own) is { } shown && IsKept(shown)) continue;
                    object? a, b;
                    if (member is FieldInfo { FieldType.IsPointer: false } field) (a, b) = (field.GetValue(used), field.GetValue(fresh));
                    else if (isEngine && member is PropertyInfo { CanRead: true, PropertyType: { IsPointer: false, IsByRefLike: false } } property
                        && property.GetIndexParameters().Length == 0) {
                        try { (a, b) = (property.GetValue(used), property.GetValue(fresh)); } catch (TargetInvocationException) { continue; }
                    } else continue;
                    // Lets pass what is empty in the new one while the used one refers only to
                    // parts of its own tree. Members marked Stored, and those of the engine, get
                    // no such leave.
                    if (!isEngine && !member.IsDefined(typeof(StoredAttribute)) && IsNone(b) && IsFound(a)) continue;
                    if (!Same(a, b)) left.TryAdd(full, $"{Text(a)}, new {Text(b)}   ({owner})");
                }
            }
            depth--;
            owner = before;
        }

        // What it has found of itself, a new one has yet to look for.
        bool IsFound(object? a) => a is ICollection { Count: > 0 } all ? all.Cast<object?>().All(IsFound) : a != null && inUsed.ContainsKey(a);
        static bool IsNone(object? b) => b is null or ICollection { Count: 0 };

        static bool IsKept(MemberInfo member) => member.IsDefined(typeof(KeptAttribute));

        static string Text(object? value) => value switch {
            null => "none",
            ShaderValues values => Told(values).Replace('\n', ';'),
            string text => $"\"{text}\"",
            ICollection all => $"{all.Count} in a {value.GetType().Name}",
            ValueType when IsOurs(value.GetType().Assembly) && !value.GetType().IsEnum =>
                string.Join(' ', value.GetType().GetFields(Own).Select(field => field.GetValue(value))),
            _ => value.ToString() is { Length: < 80 } text ? text : value.GetType().Name
        };

        bool Same(object? a, object? b) {
            if (ReferenceEquals(a, b)) return true;
            // A destroyed object counts as none, so a reference to it equals null on the other
            // side.
            if (a is EngineObject gone && !gone.Alive()) a = null;
            if (b is EngineObject other && !other.Alive()) b = null;
            if (a == null || b == null) return a == b;
            // A part of the used tree must meet its partner: what refers to "/1" in the used one
            // has to refer to "/1" in the new one, not to another place or outside the tree.
            if (inUsed.TryGetValue(a, out string? path)) return inFresh.TryGetValue(b, out string? twin) && path == twin;
            if (a.GetType() != b.GetType()) return false;
            if (a is Delegate first && b is Delegate second) return first.Method == second.Method;
            if (a is string || a.GetType().IsPrimitive || a.GetType().IsEnum) return a.Equals(b);
            if (a is ShaderValues values) return Told(values) == Told((ShaderValues)b);
            if (a is EngineObject one) return one.Name == ((EngineObject)b).Name;                       // made for each of them
            // Compared in the order of listing, so the same content in another order counts as a
            // difference.
            if (a is ICollection) {
                var (all, others) = (((IEnumerable)a).Cast<object?>().ToList(), ((IEnumerable)b).Cast<object?>().ToList());
                return all.Count == others.Count && all.Zip(others).All(pair => Same(pair.First, pair.Second));
            }
            if (a is ITuple tuple) {
                for (int i = 0; i < tuple.Length; i++) if (!Same(tuple[i], ((ITuple)b)[i])) return false;
                return true;
            }
            if (a.GetType().Name == "KeyValuePair`2")
                return new[] { "Key", "Value" }.All(part => Same(a.GetType().GetProperty(part)!.GetValue(a), a.GetType().GetProperty(part)!.GetValue(b)));
            if (!IsOurs(a.GetType().Assembly)) return !a.GetType().IsValueType || a.Equals(b);          // of the base library: locks, tokens, and the like
            // If Equals says no, the fields decide one by one, so that references inside a struct
            // follow the rules above; pointers are passed over.
            if (a.GetType().IsValueType) return a.Equals(b)
                || a.GetType().GetFields(Own).All(field => field.FieldType.IsPointer || Same(field.GetValue(a), field.GetValue(b)));
            // Members has reported what differs under its own name; a false here would report the
            // field that holds the object as well.
            Members(a, b);                                                  // tells by itself
            return true;
        }

        // All names that anybody has set, but for the engine itself, with their values.
        static string Told(ShaderValues all) {
            // Each entry points to its values in numbers by Start and Count. These private fields
            // are found by name, so renaming one breaks the test only when it runs.
            var entries = (IEnumerable)typeof(ShaderValues).GetField("entries", Own)!.GetValue(all)!;
            uint[] numbers = (uint[])typeof(ShaderValues).GetField("numbers", Own)!.GetValue(all)!;
            // Sorted, so that the order in which the values were set makes no difference.
            var told = new SortedSet<string>();
            foreach (object entry in entries) {
                object Of(string name) => entry.GetType().GetField(name, Own)!.GetValue(entry)!;
                string name = new ValueName((int)Of("Id")).ToString();
                if (name.StartsWith("engine_", StringComparison.Ordinal)) continue;
                string values = string.Join(' ', numbers.AsSpan((int)Of("Start"), (int)Of("Count")).ToArray());
                told.Add($"{name} {values} {(Of("Object") as EngineObject)?.Name}");
            }
            return string.Join('\n', told) + string.Join(' ', all.Keywords.Order());
        }
    }
}
