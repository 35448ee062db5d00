/*
 * Adds extension methods for collections and a type conversion, each independent and without
 * state. IsNullOrEmpty, ForEach and Implode take a null receiver as empty; Add needs an existing
 * dictionary.
 */
using System.Collections;
using System.Diagnostics.CodeAnalysis;
using System.Globalization;
using System.Text;

namespace Vexmoor;

public static class CollectionExtension {
    public static bool IsNullOrEmpty([NotNullWhen(false)] this ICollection? c) => c == null || c.Count == 0;

    /// <summary>Appends to the list stored under the key, which is made when missing.</summary>
    public static void Add<K, V>(this Dictionary<K, List<V>> dict, K k, V v) where K : notnull {
        if (!dict.TryGetValue(k, out var list)) dict.Add(k, list = []);
        list.Add(v);
    }

    public static void ForEach<T>(this IEnumerable<T>? e, Action<T>? act) {
        if (e == null || act == null) return;
        foreach (var element in e) act(element);
    }

    public static void ForEach<K, V>(this Dictionary<K, V>? dict, Action<K, V>? act) where K : notnull {
        if (dict == null || act == null) return;
        foreach (var (key, value) in dict) act(key, value);
    }

    /// <summary>Converts between numbers, texts, booleans and dates; what cannot be converted is logged and gives the default.</summary>
    public static T? ConvertTo<T>(this object? src) {
        try {
            // The invariant culture reads "1.5" alike on every device. Text like "abc" asked for
            // as int throws, and so does null for a value type; both end below as a log line and
            // the default.
            return (T?)Convert.ChangeType(src, typeof(T), CultureInfo.InvariantCulture);
        } catch (Exception e) {
            GS_Debug.LogError("ConvertToException for {0} ---> {1}", src, e.Message);
            return default;
        }
    }

    public static string Implode<T>(this IEnumerable<T>? e, char seperator) => Implode(e, seperator.ToString());

    /// <summary>The texts of all elements, joined.</summary>
    public static string Implode<T>(this IEnumerable<T>? e, string? seperator = "") {
        if (e == null) return "";
        var text = new StringBuilder();
        bool first = true;
        foreach (var element in e) {
            // Goes by position, not by the text so far, so empty texts keep their separator: "a",
            // "", "b" with ',' give "a,,b". A null element throws.
            if (!first) text.Append(seperator);
            first = false;
            text.Append(element!.ToString());
        }
        return text.ToString();
    }
}
