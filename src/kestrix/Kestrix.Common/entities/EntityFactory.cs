using System.Diagnostics;
using System.Reflection;
using Kestrix.Logging;

namespace Kestrix.Common.Internal;

/// <summary>Creates entities by the names that servers use.</summary>
public sealed class EntityFactory(BaseContext context) {
    // Looked for again only when another marked library has been loaded: a game makes a new client for every connection.
    static Dictionary<string, EntityClass>? entityClasses;

    static EntityFactory() => AppDomain.CurrentDomain.AssemblyLoad += static (_, loaded) => {
        if (loaded.LoadedAssembly.IsDefined(typeof(EntityDefinitionAttribute))) entityClasses = null;
    };

    Dictionary<string, EntityClass> _entityTypes = [];
    readonly BaseContext _context = context;

    /// <summary>Makes all entity classes of marked libraries known.</summary>
    public void RegisterAllEntityTypes() => _entityTypes = entityClasses ??= FindEntityClasses();

    /// <summary>Here the name stands for that class, whatever other games in this process call by it.</summary>
    public void Use(string typeName, Type type) => _entityTypes = new(_entityTypes) { [typeName] = new EntityClass(type, Constructor(type)) };

    public bool HasClass(string name) => _entityTypes.ContainsKey(name);

    public void Reset() => _entityTypes = [];

    /// <summary>The entity is in the manager then, but has neither values nor components yet.</summary>
    public T CreateEntity<T>(string typeName, string? entityId) where T : BaseEntity {
        T entity = Make<T>(typeName, entityId);
        _context.EntityManager.AddEntity(entity.Id, entity);
        return entity;
    }

    /// <summary>The same for whoever files the entity himself.</summary>
    internal T Make<T>(string typeName, string? entityId) where T : BaseEntity {
        if (!_entityTypes.TryGetValue(typeName, out EntityClass? type)) throw new ArgumentException($"entity type: {typeName} is not found{HintFor(typeName)}");
        if (type.Constructor == null) throw new ArgumentException($"entity type: {typeName} constructor is not found");
        // Asked before it is made, so that an entity of the wrong class never exists.
        if (!typeof(T).IsAssignableFrom(type.Type))
            throw new InvalidCastException($"entity type: {typeName} is a {type.Type.FullName}, not a {typeof(T).FullName}");
        return (T)type.Constructor.Invoke(entityId);
    }

    // Servers ask for some classes by names that only an attribute gives.
    static string HintFor(string typeName) {
        foreach (var known in Enum.GetValues<EntityTypeEnum>())
            if (new EntityTypeAttribute(known).ToTypeName() == typeName) return $": no class has [EntityType(EntityTypeEnum.{known})]";
        return "";
    }

    public static Assembly[] GetEntityAssemblies() =>
        [.. AppDomain.CurrentDomain.GetAssemblies().Where(assembly => assembly.IsDefined(typeof(EntityDefinitionAttribute)))];

    static Dictionary<string, EntityClass> FindEntityClasses() {
        long start = Stopwatch.GetTimestamp();
        Dictionary<string, EntityClass> classes = [];
        foreach (Assembly assembly in GetEntityAssemblies()) {
            Log.Info($"found entity definition assembly: {assembly.FullName}");
            try {
                foreach (Type type in assembly.GetTypes().Where(type => type.IsSubclassOf(typeof(BaseEntity)))) Register(classes, type);
            } catch (ReflectionTypeLoadException e) {
                Log.Warn($"assembly: {assembly.FullName} msg: {e.Message} {e}");
            }
        }
        Log.Info($"register entities cost time: {Stopwatch.GetElapsedTime(start)}");
        return classes;
    }

    static void Register(Dictionary<string, EntityClass> classes, Type type) {
        string? alias = type.GetCustomAttribute<EntityTypeAttribute>(false)?.ToTypeName();
        string name = alias ?? type.Name;
        // A game's class takes the place of the framework's own one, whichever is found first.
        if (classes.TryGetValue(name, out EntityClass? there)) {
            if (IsOurs(type) && !IsOurs(there.Type)) return;
            if (IsOurs(there.Type) && !IsOurs(type)) classes.Remove(name);
        }
        classes.Add(name, new EntityClass(type, Constructor(type)));
        Log.Info(alias == null ? $"register entity type: {type.FullName}" : $"register entity type: {type.FullName}, alias as: {alias}");
    }

    static bool IsOurs(Type type) => type.Assembly == typeof(EntityFactory).Assembly;

    /// <summary>Not compiled: a client starts faster, and calls what it uses often soon as fast.</summary>
    static ConstructorInvoker? Constructor(Type type) =>
        !type.IsAbstract && type.GetConstructor([typeof(string)]) is { } constructor ? ConstructorInvoker.Create(constructor) : null;

    sealed record EntityClass(Type Type, ConstructorInvoker? Constructor);
}
