/*
 * Calculate picks a formula by the kind of object: value type, string, array, generic class, then
 * plain class. ObjectTraverser goes through the elements of a List or Dictionary and not through
 * its fields, so their inner storage is counted here or nowhere. Sizes that depend only on a type
 * are kept by type, so that reflection isn't repeated for each object.
 */
using System.Collections.Concurrent;
using System.Reflection;
using System.Runtime.InteropServices;

namespace MemoryAnalyzer;

/// <summary>Estimates the bytes of an object itself, without what it refers to.</summary>
public static class SizeCalculator {
    const BindingFlags Fields = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic;

    static readonly ConcurrentDictionary<Type, int> valueSizes = [], classSizes = [];

    public static long Calculate(object? obj, Type? type) =>
        obj == null || type == null ? 0
        : type.IsValueType ? _safeSizeOf(type)
        : obj is string text ? _calculateStringSize(text)
        : obj is Array array ? _calculateArraySize(array, type)
        : type.IsGenericType ? _calculateGenericCollectionSize(obj, type)
        : _calculateClassSize(type);

    static long _calculateStringSize(string text) => 2L * text.Length + 20;

    static long _calculateArraySize(Array array, Type type) => ElementSize(type.GetElementType()!) * array.LongLength + 24;

    static long _calculateGenericCollectionSize(object obj, Type type) {
        var definition = type.GetGenericTypeDefinition();
        // A List<int> with room for 16 takes 4 * 16 + 24 = 88 bytes, however few it holds. A
        // Dictionary with 10 entries takes 15 * 24 + 48 = 408, whatever its types. Other generic
        // classes count as one reference.
        return definition == typeof(List<>) ? ElementSize(type.GetGenericArguments()[0]) * _getListCapacity(obj) + 24
            : definition == typeof(Dictionary<,>) ? _getDictionaryCapacity(obj) * 24L + 48
            : nint.Size;
    }

    static int _getListCapacity(object list) => (list.GetType().GetField("_items", Fields)?.GetValue(list) as Array)?.Length ?? 0;

    static int _getDictionaryCapacity(object dictionary) => (int)(((System.Collections.ICollection)dictionary).Count * 1.5);

    static int _calculateClassSize(Type type) =>
        classSizes.GetOrAdd(type, static type => 16 + type.GetFields(Fields).Sum(static field => (int)ElementSize(field.FieldType)));

    static long ElementSize(Type type) => type.IsValueType ? _safeSizeOf(type) : nint.Size;

    /// <summary>
    /// An enum is measured as its underlying type. Marshal refuses generic structs, so a
    /// KeyValuePair&lt;int, int&gt; counts as 8.
    /// </summary>
    static int _safeSizeOf(Type type) => valueSizes.GetOrAdd(type, static type => {
        try { return Marshal.SizeOf(type.IsEnum ? Enum.GetUnderlyingType(type) : type); }
        catch (ArgumentException) { return type.IsPrimitive || type.IsEnum ? 4 : 8; }      // it has no layout outside
    });
}
