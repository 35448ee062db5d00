using System.Collections.Concurrent;
using System.Linq.Expressions;
using System.Reflection;
using System.Reflection.Metadata;
using System.Reflection.Metadata.Ecma335;

namespace Engine;

/// <summary>The description of one class: what of it content files keep.</summary>
public sealed class StoredType {
    static readonly ConcurrentDictionary<Type, StoredType> all = new();
    static readonly ClassNames names = new();

    readonly Dictionary<string, StoredMember> byName = [];
    readonly List<(StoredAccess.CopyMembers Copy, int Count)> levels = [];      // one for each class, the base first

    StoredType(Type type) {
        Type = type;
        var members = new List<StoredMember>();
        for (var t = type; t != null && t != typeof(object) && t != typeof(ValueType); t = t.BaseType)
            members.InsertRange(0, Generated(t) ?? Reflected(t));
        foreach (var m in members) byName[m.Name] = m;
        members.RemoveAll(m => byName[m.Name] != m);        // a derived class may declare one of its base anew
        Members = members;
    }

    /// <summary>The class that it describes.</summary>
    public Type Type { get; }

    /// <summary>Those of the base class first, then in the order of their declaration.</summary>
    public IReadOnlyList<StoredMember> Members { get; }

    /// <summary>The description of a class; any thread.</summary>
    public static StoredType Of(Type type) => all.GetOrAdd(type, static t => new(t));

    /// <summary>The description of a class that is known by name, in all loaded assemblies; any thread.</summary>
    public static StoredType? Find(string className) => FindClass(className, typeof(object)) is { } type ? Of(type) : null;

    /// <summary>A class that is, or derives from, another one; namespaces don't matter unless two have the same name.</summary>
    internal static Type? FindClass(string name, Type baseClass) => names.Find(name, baseClass);

    /// <summary>The names of all classes of a kind that can be made.</summary>
    internal static List<string> ClassNamesOf(Type baseClass) => names.All(baseClass);

    internal StoredMember? Member(string name) => byName.GetValueOrDefault(name);

    /// <summary>Gives one object the stored values of another one of the same class; with changes, only those that differ and that these take.</summary>
    internal void Copy(object from, object to, StoredChanges? changes = null) {
        for (int level = 0; level < levels.Count; level++) {
            if (changes != null) changes.Level = level;
            for (int at = 0; at < levels[level].Count; at++)
                // A setter refuses; the others go on.
                try { levels[level].Copy(from, to, changes, ref at); } catch (Exception e) { Log.Exception(e, to as EngineObject); }
        }
    }

    /// <summary>A copy of the first one would be like the second one, which is of the same class.</summary>
    internal bool IsLike(object first, object second) {
        var changes = finder ??= new();
        bool before = changes.AreAny;                   // a record may stand in another one
        changes.AreAny = false;
        Copy(first, second, changes);
        bool isLike = !changes.AreAny;
        changes.AreAny = before;
        return isLike;
    }

    [ThreadStatic] static StoredChanges? finder;

    // The compiler writes accessors into every partial class.
    IEnumerable<StoredMember>? Generated(Type type) {
        const BindingFlags own = BindingFlags.Static | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;
        var access = type.GetMethod(StoredAccess.MethodName, own)?.CreateDelegate<Func<StoredAccess>>()();
        if (access != null) levels.Insert(0, (access.Copy, access.Members.Length));
        return access?.Members;
    }

    IEnumerable<StoredMember> Reflected(Type type) {
        var members = ByReflection(type).ToArray();
        if (members.Length > 0) levels.Insert(0, ((object from, object to, StoredChanges? changes, ref int at) => {
            for (; at < members.Length; at++) if (changes == null || !members[at].IsLike(from, to) && changes.Takes(at)) members[at].Copy(from, to);
        }, members.Length));
        return members;
    }

    // ---- by reflection, for classes without generated accessors ----

    internal static IEnumerable<ReflectedMember> ByReflection(Type type) {
        const BindingFlags own = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;
        bool isRecord = type.IsDefined(typeof(StoredAttribute), inherit: true);
        foreach (var member in type.GetMembers(own).Where(static m => m is FieldInfo or PropertyInfo).OrderBy(static m => m.MetadataToken)) {
            var mark = member.GetCustomAttribute<StoredAttribute>();
            if (mark == null && !(isRecord && member is FieldInfo { IsPublic: true })) continue;
            var holds = member is FieldInfo f ? f.FieldType : ((PropertyInfo)member).PropertyType;
            if (!StoredForm.Fits(holds) || member is PropertyInfo { CanRead: false }) {
                if (mark != null) Log.Error($"{type.Name}.{member.Name} can't be stored: {holds.Name} has no form in content files");
                continue;
            }
            string name = mark?.Name ?? char.ToLowerInvariant(member.Name[0]) + member.Name[1..];
            yield return (ReflectedMember)make.MakeGenericMethod(type.IsValueType ? typeof(object) : type, holds).Invoke(null, [name, member])!;
        }
    }

    static readonly MethodInfo make = typeof(StoredType).GetMethod(nameof(Make), BindingFlags.Static | BindingFlags.NonPublic)!;

    static ReflectedMember<TOwner, T> Make<TOwner, T>(string name, MemberInfo member) where TOwner : class {
        if (typeof(TOwner) == typeof(object))           // of a struct: through its box
            return member is FieldInfo of ? new(name, o => (T)of.GetValue(o)!, (o, v) => of.SetValue(o, v))
                : throw new NotSupportedException($"{member.DeclaringType!.Name}.{member.Name}: a struct stores fields only");
        if (member is PropertyInfo property)
            return new(name, property.GetMethod!.CreateDelegate<Func<TOwner, T>>(), property.SetMethod?.CreateDelegate<Action<TOwner, T>>());
        var field = (FieldInfo)member;
        var owner = Expression.Parameter(typeof(TOwner));
        var value = Expression.Parameter(typeof(T));
        return new(name, Expression.Lambda<Func<TOwner, T>>(Expression.Field(owner, field), owner).Compile(),
            field.IsInitOnly ? null : Expression.Lambda<Action<TOwner, T>>(Expression.Assign(Expression.Field(owner, field), value), owner, value).Compile());
    }

    // A class that the runtime hasn't looked at yet: it takes its time for each, and few are asked for.
    sealed class Named(Module module, int token) {
        Type? type;
        bool isBroken;

        // An assembly that this machine can't load whole still has classes of use.
        public Type? Type {
            get {
                if (type != null || isBroken) return type;
                try { type = module.ResolveType(token); } catch (Exception e) when (e is TypeLoadException or IOException or BadImageFormatException) {
                    isBroken = true;
                }
                return type;
            }
        }
    }

    // The classes of all assemblies that know the engine, by their short names.
    sealed class ClassNames {
        static readonly Assembly engine = typeof(StoredType).Assembly;

        readonly Dictionary<string, List<Named>> byName = [];
        readonly HashSet<Assembly> seen = [];
        readonly Lock gate = new();
        volatile bool isStale = true;

        public ClassNames() => AppDomain.CurrentDomain.AssemblyLoad += (_, _) => isStale = true;

        public Type? Find(string name, Type baseClass) {
            string last = name[(name.LastIndexOfAny(['.', '+']) + 1)..];
            lock (gate) {
                AddNew();
                if (Known() is { } known) return known;
                LoadUnused();
                AddNew();
                return Known();
            }
            Type? Known() => byName.GetValueOrDefault(last)?
                .Find(t => baseClass.IsAssignableFrom(t.Type) && (last.Length == name.Length || t.Type.FullName == name))?.Type;
        }

        // A part of the program that nobody has called yet isn't loaded, though a scene may name its components.
        void LoadUnused() {
            var loaded = seen.Select(static a => a.GetName().Name).ToHashSet();
            var needed = seen.Where(static a => !a.IsDynamic && KnowsEngine(a)).SelectMany(static a => a.GetReferencedAssemblies());
            foreach (var used in needed.Where(a => loaded.Add(a.Name)).ToList())
                if (File.Exists(Path.Combine(AppContext.BaseDirectory, used.Name + ".dll"))) Assembly.Load(used);
        }

        public List<string> All(Type baseClass) {
            lock (gate) {
                AddNew();
                var types = byName.Values.SelectMany(static t => t).Select(static t => t.Type).OfType<Type>();
                return [.. types.Where(t => !t.IsAbstract && baseClass.IsAssignableFrom(t)).Select(static t => t.Name)];
            }
        }

        void AddNew() {
            if (!isStale) return;
            isStale = false;
            foreach (var assembly in AppDomain.CurrentDomain.GetAssemblies()) {
                if (!seen.Add(assembly) || assembly.IsDynamic) continue;
                if (!KnowsEngine(assembly)) continue;
                Add(assembly);
            }
        }

        unsafe void Add(Assembly assembly) {
            if (!assembly.TryGetRawMetadata(out byte* from, out int length)) return;
            var metadata = new MetadataReader(from, length);
            foreach (var handle in metadata.TypeDefinitions) {
                var type = metadata.GetTypeDefinition(handle);
                if ((type.Attributes & TypeAttributes.Interface) != 0 || type.GetGenericParameters().Count > 0 || IsEnum(metadata, type)) continue;
                string name = metadata.GetString(type.Name);
                if (name[0] == '<') continue;
                var named = new Named(assembly.ManifestModule, MetadataTokens.GetToken(handle));
                if (byName.TryGetValue(name, out var same)) same.Add(named); else byName.Add(name, [named]);
            }
        }

        static bool IsEnum(MetadataReader metadata, TypeDefinition type) =>
            type.BaseType.Kind == HandleKind.TypeReference && metadata.GetTypeReference((TypeReferenceHandle)type.BaseType) is var parent
            && metadata.StringComparer.Equals(parent.Name, nameof(Enum)) && metadata.StringComparer.Equals(parent.Namespace, nameof(System));

        static bool KnowsEngine(Assembly assembly) => assembly == engine || assembly.GetReferencedAssemblies().Any(static a => a.Name == engine.GetName().Name);
    }
}
