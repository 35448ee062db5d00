using System.Collections;
using System.Reflection;
using System.Runtime.CompilerServices;
using Engine;
using Engine.Scenes;

namespace MemoryAnalyzer;

/// <summary>
/// Walks over everything that an object reaches, and notes it as a tree. What equals an earlier one counts as seen, so equal texts and numbers are
/// expanded once. The walk goes deep: start it where there is enough stack, as <see cref="UT_MemoryAnalyzer"/> does.
/// </summary>
public sealed class ObjectTraverser {
    const int MaxDepth = 1000, MaxObjects = 10_000_000, MaxElements = 1_000_000;
    const BindingFlags Fields = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic;

    // What looks into native memory, which may be gone, and code that is made while the program runs.
    static readonly string[] unsafeNamespaces = ["Engine.Native", "Silk.NET", "SDL.", "System.Reflection.Emit"];
    static readonly MethodInfo hasReferences = typeof(RuntimeHelpers).GetMethod(nameof(RuntimeHelpers.IsReferenceOrContainsReferences))!;

    readonly HashSet<object> _visitedObjects = [];      // not their hash codes: among thousands of objects two have the same by chance
    readonly HashSet<(Type, int)> visitedValues = [];
    readonly Dictionary<Type, FieldInfo[]> fieldsOf = [];
    readonly Dictionary<Type, bool> plain = [];
    readonly Dictionary<Type, string> names = [];
    int _totalObjects;
    long _totalSize;

    public int TotalObjects => _totalObjects;
    public long TotalSize => _totalSize;

    /// <summary>
    /// How many elements without references are noted one by one. Pictures, sounds and grids have millions, which tell nobody anything. With a limit,
    /// places, colours and the like aren't taken apart either.
    /// </summary>
    public int MaxPlainElements { get; init; } = MaxElements;

    /// <summary>Objects and bytes of each class so far.</summary>
    public Dictionary<Type, (int Count, long Size)> ByType { get; } = [];

    /// <summary>Begins anew, with this object.</summary>
    public ObjectNode Traverse(object? target) {
        Reset();
        return TraverseRoot(target, "Root");
    }

    /// <summary>Goes on with another object. What earlier ones have reached counts as seen.</summary>
    public ObjectNode TraverseRoot(object? target, string rootName) {
        var root = _traverseInternal(target, rootName, null, 0);
        root.Type = NodeType.RootObject;
        _calculateTotalSize(root);
        return root;
    }

    public void Reset() {
        _visitedObjects.Clear();
        visitedValues.Clear();
        ByType.Clear();
        (_totalObjects, _totalSize) = (0, 0);
    }

    ObjectNode _traverseInternal(object? obj, string name, Type? declaredType, int depth) {
        if (obj == null || IsDead(obj)) return _createNullNode(name, declaredType);
        if (depth > MaxDepth) return _createLimitNode(name, "[Max Depth Reached]");
        if (_totalObjects > MaxObjects) return _createLimitNode(name, "[Max Objects Limit]");
        var type = obj.GetType();
        var node = new ObjectNode { Name = name, TypeName = NameOf(type) };
        try {
            node.ShallowSize = SizeCalculator.Calculate(obj, type);
            _totalObjects++;
            _totalSize += node.ShallowSize;
            var sum = ByType.GetValueOrDefault(type);
            ByType[type] = (sum.Count + 1, sum.Size + node.ShallowSize);
            node.HashCode = obj.GetHashCode();
            if (WasSeen(obj, type, node.HashCode)) {
                (node.IsCircularRef, node.CircularRefHash, node.Type) = (true, node.HashCode, NodeType.CircularRef);
                return node;
            }
            if (type.IsValueType || obj is string) _createValueNode(node, obj, depth);
            else if (obj is IEnumerable) _traverseCollection(node, obj, type, depth);
            else {
                if (obj is EngineObject) node.Value = _getEngineObjectName(obj);
                _traverseFields(node, obj, type, depth);
            }
        } catch (Exception e) {
            Log.Error($"遍历对象失败: {name}, 错误: {e.Message}");
            (node.Value, node.Type) = ($"[Error: {e.GetType().Name}]", NodeType.ValueType);
        }
        return node;
    }

    /// <summary>Values that hold references are copies, whose hash codes often tell only their first field: what they refer to is looked at itself.</summary>
    bool WasSeen(object obj, Type type, int hash) => type.IsValueType ? IsPlain(type) && !visitedValues.Add((type, hash)) : !_visitedObjects.Add(obj);

    /// <summary>With its namespace and arguments, but without the modules that these are in.</summary>
    string NameOf(Type type) => names.TryGetValue(type, out string? name) ? name : names[type] = type.ToString();

    static bool IsDead(object? obj) => obj is EngineObject thing && !thing.Alive();

    static ObjectNode _createNullNode(string name, Type? declaredType) =>
        new() { Name = name, TypeName = declaredType?.ToString() ?? "null", Value = "null", Type = NodeType.ValueType };

    static ObjectNode _createLimitNode(string name, string value) => new() { Name = name, Value = value, Type = NodeType.ValueType };

    // ---- what lies in an object ----

    void _createValueNode(ObjectNode node, object obj, int depth) {
        var type = obj.GetType();
        (node.Type, node.Value) = (NodeType.ValueType, obj.ToString() ?? "null");
        if (!type.IsPrimitive && !type.IsEnum && obj is not string && (MaxPlainElements == MaxElements || !IsPlain(type)))
            _traverseFields(node, obj, type, depth);
    }

    void _traverseFields(ObjectNode node, object obj, Type type, int depth) {
        if (!fieldsOf.TryGetValue(type, out var fields))
            try { fieldsOf[type] = fields = [.. type.GetFields(Fields).Where(_isSafeFieldType)]; } catch (Exception e) {
                Log.Warning($"[MemoryAnalyzer] 字段遍历失败: {type.FullName ?? type.Name}, 错误: {e.Message}");
                return;
            }
        foreach (var field in fields) {
            ObjectNode child;
            try {
                child = _traverseInternal(field.GetValue(obj), NameOf(field)!, field.FieldType, depth + 1);
                child.Type = NodeType.Field;
            } catch (Exception e) { child = _createLimitNode(NameOf(field)!, $"[Error: {e.GetType().Name}]"); }
            node.Children.Add(child);
        }
    }

    /// <summary>As it is written: what a property or a parameter of the class keeps has the name of that. None for what the compiler made up.</summary>
    internal static string? NameOf(FieldInfo field) {
        string name = field.Name;
        if (name.AsSpan().IndexOfAny('<', '>', '$') < 0) return name;
        int end = name.IndexOf('>');
        return name[0] == '<' && end > 1 && name[(end + 1)..] is "k__BackingField" or "P" ? name[1..end] : null;
    }

    static bool _isSafeFieldType(FieldInfo field) {
        var type = field.FieldType;
        return NameOf(field) != null && type != typeof(nint) && type != typeof(nuint)
            && !type.IsPointer && !type.IsFunctionPointer && !type.IsByRef && !type.IsByRefLike
            && type is not { IsValueType: true, Namespace: "Format" } && !unsafeNamespaces.Any((type.FullName ?? type.Name).Contains);
    }

    // ---- collections ----

    void _traverseCollection(ObjectNode node, object obj, Type type, int depth) {
        node.Type = NodeType.Field;
        int count;
        if (obj is Array array) {
            _traverseArray(node, array, type, depth);
            return;
        }
        if (obj is IList list) {
            var element = type.IsGenericType ? type.GetGenericArguments()[0] : typeof(object);
            count = list.Count;
            int most = MostOf(element);
            for (int i = 0; i < Math.Min(count, most); i++) AddItem(node, list[i], $"[{i}]", element, depth);
            AddRest(node, count - most);
        } else if (obj is IDictionary dictionary) {
            count = dictionary.Count;
            int added = 0, most = type.IsGenericType && Array.TrueForAll(type.GetGenericArguments(), IsPlain) ? MaxPlainElements : MaxElements;
            var entries = dictionary.GetEnumerator();
            try {
                while (added < most && entries.MoveNext()) {
                    var entry = new ObjectNode { Name = $"[{entries.Key}]", TypeName = "KeyValuePair", Type = NodeType.Field };
                    entry.Children.Add(_traverseInternal(entries.Key, "Key", null, depth + 1));
                    entry.Children.Add(_traverseInternal(entries.Value, "Value", null, depth + 1));
                    node.Children.Add(entry);
                    added++;
                }
            } finally { (entries as IDisposable)?.Dispose(); }
            AddRest(node, count - most);
        }
    }

    void _traverseArray(ObjectNode node, Array array, Type type, int depth) {
        try {
            var element = type.GetElementType()!;
            int total = array.Length, most = MostOf(element);
            for (int i = 0; i < Math.Min(total, most); i++) {
                if (array.Rank == 1) AddItem(node, array.GetValue(i + array.GetLowerBound(0)), $"[{i}]", element, depth);
                else {
                    int[] indices = _convertToIndices(array, i);
                    AddItem(node, array.GetValue(indices), $"[{string.Join(',', indices)}]", element, depth);
                }
            }
            AddRest(node, total - most);
        } catch (Exception e) { node.Children.Add(_createLimitNode("[Error]", "数组遍历失败: " + e.Message)); }
    }

    int MostOf(Type element) => IsPlain(element) ? MaxPlainElements : MaxElements;

    bool IsPlain(Type type) => plain.TryGetValue(type, out bool known) ? known
        : plain[type] = type is { IsValueType: true, IsPointer: false, IsByRefLike: false, ContainsGenericParameters: false }
            && !(bool)hasReferences.MakeGenericMethod(type).Invoke(null, null)!;

    void AddItem(ObjectNode node, object? item, string name, Type element, int depth) {
        var child = _traverseInternal(item, name, element, depth + 1);
        child.Type = NodeType.CollectionItem;
        node.Children.Add(child);
    }

    static void AddRest(ObjectNode node, int rest) { if (rest > 0) node.Children.Add(_createLimitNode("...", $"还有{rest}个元素")); }

    /// <summary>The last dimension runs fastest.</summary>
    static int[] _convertToIndices(Array array, int linearIndex) {
        int[] indices = new int[array.Rank];
        for (int d = array.Rank - 1; d >= 0; d--) (linearIndex, indices[d]) = Math.DivRem(linearIndex, array.GetLength(d));
        return indices;
    }

    // ---- names and sums ----

    static string _getEngineObjectName(object obj) {
        try {
            return obj switch {
                Component component => $"\"{component.SceneObject.Name}/{component.GetType().Name}\"",
                EngineObject thing => $"\"{thing.Name}\"",
                _ => "[EngineObject]"
            };
        } catch (Exception) { return "[Destroyed]"; }
    }

    static long _calculateTotalSize(ObjectNode node) {
        node.TotalSize = node.ShallowSize;
        foreach (var child in node.Children) node.TotalSize += _calculateTotalSize(child);
        return node.Type == NodeType.CircularRef ? node.TotalSize = 0 : node.TotalSize;
    }
}
