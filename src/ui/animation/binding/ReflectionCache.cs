/*
 * Turns an object and a path of member names into a float, for the formulas of the trigger binder.
 * GetPropertyValue first looks for a ready getter under the exact class and the whole path; the
 * static constructor registers those of Transform and UIRect, and CachePropertyGetter can add
 * more. Without one it walks the path by reflection, from each value to the next. Members that
 * were found, and names that were not, stay in two dictionaries, so each pair of class and name is
 * searched once. The dictionaries have no lock, so calls must not overlap on several threads.
 */
using System.Numerics;
using System.Reflection;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace UIAnimation;

/// <summary>Reads a number by the names of members that lead to it, such as "localPosition", "x". Those of transforms cost next to nothing.</summary>
public static class ReflectionCache {
    /// <summary>The same class, and the same names in the same order.</summary>
    sealed class ListStringComparer : IEqualityComparer<(Type Type, IReadOnlyList<string> Names)> {
        public bool Equals((Type Type, IReadOnlyList<string> Names) a, (Type Type, IReadOnlyList<string> Names) b) {
            if (a.Type != b.Type || a.Names.Count != b.Names.Count) return false;
            for (int i = 0; i < a.Names.Count; i++) if (a.Names[i] != b.Names[i]) return false;
            return true;
        }

        /// <summary>
        /// Has to agree with Equals, so it mixes the same parts in the same order; "x", "y" and
        /// "y", "x" are different paths.
        /// </summary>
        public int GetHashCode((Type Type, IReadOnlyList<string> Names) key) {
            int hash = key.Type.GetHashCode();
            for (int i = 0; i < key.Names.Count; i++) hash = unchecked(hash * 31 + key.Names[i].GetHashCode());
            return hash;
        }
    }

    const BindingFlags anyMember = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic;

    /// <summary>
    /// A stored null means that the class was searched and has no such property; the same holds for
    /// fields.
    /// </summary>
    static readonly Dictionary<(Type, string), PropertyInfo?> propertyCache = [];
    static readonly Dictionary<(Type, string), FieldInfo?> fieldCache = [];
    /// <summary>
    /// Lists compare by reference by default, so without this comparer an equal path in another
    /// list would miss. The list itself is the key and must not change once it is registered.
    /// </summary>
    static readonly Dictionary<(Type, IReadOnlyList<string>), Func<object, float>> propertyGetters = new(new ListStringComparer());

    static ReflectionCache() {
        AddPoses<Transform>();
        // Getters are found by exact class, so UIRect needs its own set although it is a
        // Transform.
        AddPoses<UIRect>();
        AddPair("anchoredPosition", static r => r.AnchoredPosition);
        AddPair("sizeDelta", static r => r.SizeDelta);
        AddPair("pivot", static r => r.Pivot);
        AddPair("anchorMin", static r => r.AnchorMin);
        AddPair("anchorMax", static r => r.AnchorMax);
        // The name on the left is what a path has to say; here it differs from the member that is
        // read.
        AddPair("offsetMin", static r => r.CornerMin);
        AddPair("offsetMax", static r => r.CornerMax);
    }

    static void AddPoses<T>() where T : Transform {
        // The added 0 only fills the fourth part, which "xyz" never reaches.
        Add("position", static t => new(t.Position, 0));
        Add("localPosition", static t => new(t.LocalPosition, 0));
        Add("localScale", static t => new(t.LocalScale, 0));
        Add("rotation", static t => t.Rotation.AsVector4(), "xyzw");
        Add("localRotation", static t => t.LocalRotation.AsVector4(), "xyzw");

        static void Add(string name, Func<T, Vector4> get, string parts = "xyz") {
            for (int i = 0; i < parts.Length; i++) {
                // The getter runs long after the loop and would see the final i, 3 or 4, so each
                // one needs its own copy.
                int part = i;
                CachePropertyGetter<T>([name, parts[i].ToString()], t => get(t)[part]);
            }
        }
    }

    static void AddPair(string name, Func<UIRect, Vector2> get) {
        CachePropertyGetter<UIRect>([name, "x"], r => get(r).X);
        CachePropertyGetter<UIRect>([name, "y"], r => get(r).Y);
    }

    /// <summary>From now on objects of exactly this class are read by this function.</summary>
    public static void CachePropertyGetter<T>(IReadOnlyList<string> names, Func<T, float> getter) => propertyGetters[(typeof(T), names)] = o => getter((T)o);

    /// <summary>The number that the names lead to; 0 when they lead nowhere, or to something else.</summary>
    public static float GetPropertyValue(object? from, IReadOnlyList<string>? names) {
        if (from == null || names is not { Count: > 0 }) throw new ArgumentException("Invalid arguments");
        // A class derived from a registered one doesn't match and takes the slower way below.
        if (propertyGetters.TryGetValue((from.GetType(), names), out var getter)) return getter(from);
        object? at = from;
        // A property wins over a field of the same name. A null on the way, or a missing member,
        // ends the walk and gives 0.
        for (int i = 0; i < names.Count && at != null; i++)
            at = GetPropertyInfo(at.GetType(), names[i]) is { } property ? property.GetValue(at) : FieldOrWarning(at.GetType(), names[i])?.GetValue(at);
        // Only these three types count as numbers; a bool, a long or an enum at the end of the
        // path gives 0.
        return at switch { float f => f, double d => (float)d, int i => i, _ => 0 };
    }

    // Told once, since it is asked for in each frame.
    static FieldInfo? FieldOrWarning(Type type, string name) {
        // Must be asked before GetFieldInfo, which stores the miss; afterwards the key would be
        // there and no warning would come.
        bool isNew = !fieldCache.ContainsKey((type, name));
        var field = GetFieldInfo(type, name);
        if (field == null && isNew) Log.Warning($"{type.Name} has no \"{name}\", so what is bound to it stays at 0. "
            + "Another component of the object is named with its class: { \"type\": \"Slider\", \"asset\": \"#id\" }");
        return field;
    }

    /// <summary>A property; its first letter may be small.</summary>
    public static PropertyInfo? GetPropertyInfo(Type type, string name) {
        if (propertyCache.TryGetValue((type, name), out var found)) return found;
        // The name as written goes first, then the one with a capital: "value" finds "Value" only
        // if there is no "value". A miss is stored too.
        return propertyCache[(type, name)] = type.GetProperty(name, anyMember) ?? type.GetProperty(Capital(name), anyMember);
    }

    /// <summary>A field; its first letter may be small.</summary>
    public static FieldInfo? GetFieldInfo(Type type, string name) {
        if (fieldCache.TryGetValue((type, name), out var found)) return found;
        return fieldCache[(type, name)] = type.GetField(name, anyMember) ?? type.GetField(Capital(name), anyMember);
    }

    static string Capital(string name) => name.Length > 0 ? char.ToUpperInvariant(name[0]) + name[1..] : name;
}
