/*
 * The analyses gather their objects on the calling thread, then hand the walk and the writing to
 * Guarded, which runs them on a thread with a large stack. For the whole heap, static fields are
 * the roots, and Walk feeds their trees one at a time to _exportFullHeap through a single
 * traverser, so an object is expanded under the first root that reaches it. AnalyzeInstances and
 * AnalyzeEngineObjectType meet in Summarise, which takes a new traverser for each object. A
 * failure inside the work is logged and comes back as false or null, except from Analyze, which
 * returns nothing.
 */
using System.Diagnostics;
using System.Reflection;
using System.Runtime.CompilerServices;
using Engine;
using Engine.Scenes;

namespace MemoryAnalyzer;

/// <summary>Answers what takes the memory: for the whole program, one object, or the objects of a class. The game waits meanwhile.</summary>
public static partial class UT_MemoryAnalyzer {
    /// <summary>
    /// The stack is 256 MB. In a full heap report, an array or list of elements without references
    /// shows the first 16: a byte[1000] gets 16 entries and one that stands for the other 984.
    /// </summary>
    const int StackBytes = 256 << 20, PlainElements = 16;

    /// <summary>Everything that static fields reach, and beside it a list of classes by their bytes. False when there is no report; the log says why.</summary>
    public static bool AnalyzeFullHeap(string? outputPath, string? assemblyFilter) {
        Log.Info("[MemoryAnalyzer] 开始全量堆分析 - 这可能需要几分钟...");
        long start = Stopwatch.GetTimestamp();          // a program without a window has a clock of its own
        var roots = _collectStaticFields(assemblyFilter);
        // Has to come before Guarded: GetValue in Walk could otherwise be what starts a class, and
        // on the worker thread.
        Begin(roots);
        return Guarded("全量堆分析失败", () => {
            Log.Info($"[MemoryAnalyzer] 找到 {roots.Count} 个静态字段根节点");
            var traverser = new ObjectTraverser { MaxPlainElements = PlainElements };
            string path = outputPath ?? _getFullHeapPath();
            // Walk does nothing until _exportFullHeap asks for the first tree. The traverser's
            // totals and ByType are complete only when this returns, so ExportTypes and the log
            // line have to follow.
            _exportFullHeap(Walk(roots, traverser), traverser, path);
            string types = ExportTypes(traverser, path);
            Log.Info($"[MemoryAnalyzer] 全量堆分析完成\n- 静态根节点: {roots.Count}\n- 总对象数: {traverser.TotalObjects}\n"
                + $"- 总内存: {_formatSize(traverser.TotalSize)}\n- 耗时: {Stopwatch.GetElapsedTime(start).TotalSeconds:F2}秒\n- 输出文件: {path}\n- {types}");
        });
    }

    /// <summary>One object and everything that it reaches.</summary>
    public static void Analyze(object? target, string? outputPath = null) {
        if (target == null) {
            Log.Error("[MemoryAnalyzer] 目标对象为null");
            return;
        }
        string type = target.GetType().Name;
        Log.Info("[MemoryAnalyzer] 开始分析: " + type);
        Guarded("分析失败", () => {
            // Keeps the default limit of 1,000,000 plain elements, not the 16 of the full heap,
            // and so takes plain structs apart as well.
            var traverser = new ObjectTraverser();
            var root = traverser.Traverse(target);
            string path = outputPath ?? _getDefaultPath(target);
            using (var file = CreateFile(path)) XmlExporter.Export(file, root, traverser.TotalSize, traverser.TotalObjects);
            Log.Info($"[MemoryAnalyzer] 分析完成\n- 对象类型: {type}\n- 总对象数: {traverser.TotalObjects}\n- 总内存: {_formatSize(traverser.TotalSize)}\n- 输出文件: {path}");
        });
    }

    /// <summary>Each of these objects by itself. None when it fails.</summary>
    public static TypeMemorySummary? AnalyzeInstances<T>(IEnumerable<T?>? instances, string? outputPath = null) {
        if (instances == null) {
            Log.Error("[MemoryAnalyzer] 实例列表为null");
            return null;
        }
        // Copied once, so that a lazy sequence runs a single time and the count fits the objects
        // walked. An empty list gives an empty summary and no file, while null stands for an
        // error.
        object?[] list = [.. instances];
        if (list.Length > 0) return Summarise(typeof(T), list, _getObjectName, outputPath);
        Log.Warning("[MemoryAnalyzer] 实例列表为空");
        return new() { TypeName = typeof(T).Name };
    }

    /// <summary>Each loaded object of a class of the engine by itself.</summary>
    public static TypeMemorySummary? AnalyzeEngineObjectType<T>(string? outputPath = null) where T : EngineObject =>
        AnalyzeEngineObjectType(typeof(T), outputPath);

    public static TypeMemorySummary? AnalyzeEngineObjectType(Type? type, string? outputPath = null) {
        if (type == null) {
            Log.Error("[MemoryAnalyzer] 类型为null");
            return null;
        }
        if (!type.IsAssignableTo(typeof(EngineObject))) {
            Log.Error($"[MemoryAnalyzer] AnalyzeType仅支持Engine Object类型，{type.Name}不是Engine Object");
            return null;
        }
        object?[] found = [.. Loaded(type)];
        if (found.Length > 0) return Summarise(type, found, static (thing, _) => _getInstanceName((EngineObject)thing), outputPath);
        Log.Warning($"[MemoryAnalyzer] 未找到任何{type.Name}类型的实例");
        return new() { TypeName = type.Name };
    }

    // ---- the work ----

    /// <summary>A class that begins on another thread than the game's may fail, and then never works again.</summary>
    static void Begin(List<StaticFieldRoot> roots) {
        foreach (var type in roots.Select(static root => root.field.DeclaringType!).Distinct()) {
            try { RuntimeHelpers.RunClassConstructor(type.TypeHandle); }
            catch (TypeInitializationException) { }     // the report says of which fields
        }
    }

    /// <summary>Field by field, so that only one tree is in memory.</summary>
    static IEnumerable<ObjectNode> Walk(List<StaticFieldRoot> roots, ObjectTraverser traverser) {
        for (int i = 0; i < roots.Count; i++) {
            var (typeName, field) = roots[i];
            // C# allows no yield inside a try with a catch, so the node is carried out of it. A
            // field that holds null or can't be read gives no tree, so staticRootCount in the
            // report can be lower than the number of roots in the log.
            ObjectNode? node = null;
            try { if (field.GetValue(null) is { } value) node = traverser.TraverseRoot(value, $"{typeName}.{ObjectTraverser.NameOf(field)}"); }
            catch (Exception e) { Log.Warning($"[MemoryAnalyzer] 无法访问静态字段 {typeName}.{field.Name}: {e.Message}"); }
            if (node != null) yield return node;
            if ((i + 1) % 100 == 0) Log.Info($"[MemoryAnalyzer] 进度: {i + 1}/{roots.Count}");
        }
    }

    static TypeMemorySummary? Summarise(Type type, object?[] list, Func<object, int, string> nameOf, string? outputPath) {
        Log.Info($"[MemoryAnalyzer] 开始分析类型: {type.Name} ({list.Length}个实例)");
        var summary = new TypeMemorySummary { TypeName = type.Name, InstanceCount = list.Length };
        return Guarded("类型分析失败", () => {
            for (int i = 0; i < list.Length; i++) {
                // Here i stays the place in the list, so a nameless fourth object is called [3]
                // even if the first was skipped.
                if (list[i] is not { } one || one is EngineObject thing && !thing.Alive()) continue;
                // What two objects share is counted in full for both, so the summary's TotalSize
                // can exceed what they take together.
                var traverser = new ObjectTraverser();
                traverser.Traverse(one);
                summary.Instances.Add(new() { Name = nameOf(one, i), Size = traverser.TotalSize, ObjectCount = traverser.TotalObjects });
                summary.TotalSize += traverser.TotalSize;
            }
            string path = outputPath ?? _getTypeSummaryPath(type);
            _exportTypeSummary(summary, path);
            Log.Info($"[MemoryAnalyzer] 类型分析完成\n- 类型: {type.Name}\n- 实例数: {summary.InstanceCount}\n- 总内存: {_formatSize(summary.TotalSize)}\n- 输出文件: {path}");
        }) ? summary : null;
    }

    /// <summary>Objects lie a thousand deep, which needs more stack than the main thread has. It waits.</summary>
    static bool Guarded(string failure, Action work) {
        // An exception that left the thread would end the program, so it is kept and logged after
        // Join, which also makes the write to error visible here.
        Exception? error = null;
        var thread = new Thread(() => { try { work(); } catch (Exception e) { error = e; } }, StackBytes) { Name = "Memory analyzer" };
        thread.Start();
        thread.Join();
        if (error != null) Log.Error($"[MemoryAnalyzer] {failure}: {error.Message}\n{error.StackTrace}");
        return error == null;
    }

    static List<StaticFieldRoot> _collectStaticFields(string? assemblyFilter) {
        var roots = new List<StaticFieldRoot>();
        foreach (var assembly in AppDomain.CurrentDomain.GetAssemblies()) {
            string name = assembly.GetName().Name ?? "";
            // Case matters, and a part of the name is enough. The filter only narrows: assemblies
            // whose names begin with Engine or System are dropped by the next check even when it
            // matches them.
            if (!string.IsNullOrEmpty(assemblyFilter) && !name.Contains(assemblyFilter, StringComparison.Ordinal)) continue;
            if (name.StartsWith("Engine", StringComparison.Ordinal) || name.StartsWith("System", StringComparison.Ordinal)) continue;
            if (name is "mscorlib" or "netstandard") continue;
            try {
                foreach (var type in assembly.GetTypes()) {
                    // A static field of an open generic class has no single value to read. The
                    // analyzer's own statics, such as the size caches, are no roots.
                    if (type.ContainsGenericParameters || type.Namespace == nameof(MemoryAnalyzer)) continue;
                    // Inherited statics aren't returned, so each field is taken from the class
                    // that declares it. Fields of a value type are no roots, whatever they hold.
                    foreach (var field in type.GetFields(BindingFlags.Static | BindingFlags.Public | BindingFlags.NonPublic))
                        if (ObjectTraverser.NameOf(field) != null
                            && field.FieldType is { ContainsGenericParameters: false, IsValueType: false, IsPointer: false })
                            roots.Add(new(type.FullName ?? type.Name, field));
                }
            } catch (Exception e) { Log.Warning($"[MemoryAnalyzer] 无法扫描程序集 {name}: {e.Message}"); }
        }
        return roots;
    }

    static IEnumerable<EngineObject> Loaded(Type type) =>
        Engine.Assets.Asset.Loaded<Engine.Assets.Asset>()
            .Concat<EngineObject>(Scene.FindAll<Transform>(true).Select(static t => t.SceneObject))
            .Concat(Scene.FindAll<Component>(true)).Where(type.IsInstanceOfType);

    // ---- names ----

    static string _getInstanceName(EngineObject thing) =>
        thing is Component component ? $"{component.SceneObject.Name}/{component.GetType().Name}" : thing.Name;

    /// <summary>
    /// Takes the first that is there: the engine's name, a public Name property, a public Name
    /// field, then the place in the list. Only a non-empty string counts, so an object whose Name
    /// is a number ends as [index].
    /// </summary>
    internal static string _getObjectName(object obj, int index) {
        if (obj is EngineObject thing) return _getInstanceName(thing);
        var type = obj.GetType();
        return type.GetProperty("Name") is { CanRead: true } property && property.GetIndexParameters().Length == 0
            && property.GetValue(obj) is string { Length: > 0 } name ? name
            : type.GetField("Name")?.GetValue(obj) is string { Length: > 0 } field ? field : $"[{index}]";
    }
}
