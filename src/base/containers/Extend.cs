/*
 * Cuts, joins and rearranges lists and arrays of two or three dimensions, and reshapes names.
 * Arrays and lists come back as new ones holding the same elements, whereas MoveToEnd changes its
 * argument. Each Concat checks that the other dimensions agree, makes the joined array at full
 * size and lets a private Copy place both parts; the three-dimensional ones do so through Join.
 * The digit in a Concat name is the dimension, counted from 0, that grows.
 */
namespace Client.Base;

/// <summary>Helpers for lists, texts and rectangular arrays.</summary>
public static class Extend {
    // ---- Lists

    /// <summary>So many elements from start on.</summary>
    public static T[] Take<T>(IList<T> list, int start, int length) {
        // Checked before anything is copied: of 5 elements, start 3 with length 2 passes and with
        // length 3 throws. Neither number may be negative.
        if (list.Count < start + length) throw new Exception("[IList]超出索引范围");
        var part = new T[length];
        for (int i = 0; i < length; i++) part[i] = list[start + i];
        return part;
    }

    public static void ForEach<T>(IEnumerable<T> sequence, Action<T> action) {
        foreach (var element in sequence) action(element);
    }

    /// <summary>The same elements as T; none where an element is something else.</summary>
    public static T?[] Convert<T>(Array array) where T : class {
        var result = new T?[array.Length];
        int i = 0;
        // The loop walks all dimensions, the last index fastest, so a rectangular array comes out
        // flat, with null in the place of each misfit.
        foreach (var element in array) result[i++] = element as T;
        return result;
    }

    public static TValue? GetValue<TKey, TValue>(Dictionary<TKey, TValue> dictionary, TKey key) where TKey : notnull =>
        dictionary.GetValueOrDefault(key);

    /// <summary>
    /// The list must not be empty.
    /// </summary>
    public static T End<T>(IList<T> list) => list[list.Count - 1];

    /// <summary>Puts the value last, whether or not the list had it.</summary>
    public static void MoveToEnd<T>(IList<T> list, T value) {
        // Removing comes first, or a value new to the list would be taken out again. Only the
        // first match goes, so [a, b, a] becomes [b, a, a].
        list.Remove(value);
        list.Add(value);
    }

    /// <summary>All elements but that very object.</summary>
    public static List<T> WithOut<T>(IList<T> _sourList, T _exclude) where T : class {
        var rest = new List<T>(_sourList.Count);
        foreach (var element in _sourList)
            if (!ReferenceEquals(element, _exclude)) rest.Add(element);
        return rest;
    }

    // ---- Rectangular arrays

    public static T[,] Concat0<T>(T[,] a, T[,] b) {
        if (a.GetLength(1) != b.GetLength(1)) throw new Exception("两个数组第二维不一致");
        var joined = new T[a.GetLength(0) + b.GetLength(0), a.GetLength(1)];
        Copy(a, joined, 0, 0);
        // The second part starts where the rows of a end: 2x3 and 4x3 give 6x3, with b from row 2
        // on.
        Copy(b, joined, a.GetLength(0), 0);
        return joined;
    }

    public static T[,] Concat1<T>(T[,] a, T[,] b) {
        if (a.GetLength(0) != b.GetLength(0)) throw new Exception("两个数组第一维不一致");
        var joined = new T[a.GetLength(0), a.GetLength(1) + b.GetLength(1)];
        Copy(a, joined, 0, 0);
        Copy(b, joined, 0, a.GetLength(1));
        return joined;
    }

    /// <summary>
    /// The message names the dimensions that must agree, counted from 1.
    /// </summary>
    public static T[,,] Concat0<T>(T[,,] a, T[,,] b) => Join(a, b, 0, "两个数组二三维的长度要相等");

    public static T[,,] Concat1<T>(T[,,] a, T[,,] b) => Join(a, b, 1, "两个数组一三维的长度要相等");

    public static T[,,] Concat2<T>(T[,,] a, T[,,] b) => Join(a, b, 2, "两个数组一二维的长度要相等");

    /// <summary>The block of that size that starts at the base.</summary>
    public static T[,] GetPart<T>(T[,] array, int base_0, int base_1, int length_0, int length_1) {
        // A block may touch the edge: in a 4x5 array, base (1, 2) with size 3x3 passes, as 1 + 3 =
        // 4 and 2 + 3 = 5.
        if (array.GetLength(0) < base_0 + length_0 || array.GetLength(1) < base_1 + length_1) throw new Exception("索引超出范围");
        var part = new T[length_0, length_1];
        for (int i = 0; i < length_0; i++)
            for (int j = 0; j < length_1; j++) part[i, j] = array[base_0 + i, base_1 + j];
        return part;
    }

    public static T[,,] GetPart<T>(T[,,] array, int base_0, int base_1, int base_2, int length_0, int length_1, int length_2) {
        if (array.GetLength(0) < base_0 + length_0 || array.GetLength(1) < base_1 + length_1 || array.GetLength(2) < base_2 + length_2)
            throw new Exception("索引超出范围");
        var part = new T[length_0, length_1, length_2];
        for (int i = 0; i < length_0; i++)
            for (int j = 0; j < length_1; j++)
                for (int k = 0; k < length_2; k++) part[i, j, k] = array[base_0 + i, base_1 + j, base_2 + k];
        return part;
    }

    // ---- Texts

    public static string InitialToUpper(string text) => char.ToUpper(text[0]) + text[1..];

    /// <summary>Splits a name like "closeAllWindows" into words, the first with a capital when upper is set.</summary>
    public static string AddSpace(string text, bool upper) {
        var words = new System.Text.StringBuilder(text.Length + 8);
        for (int i = 0; i < text.Length; i++) {
            // Index 0 is left out so that no blank comes first. Each further ASCII capital starts
            // a word, so "openUIPanel" becomes "open U I Panel".
            if (i > 0 && char.IsAsciiLetterUpper(text[i])) words.Append(' ');
            words.Append(i == 0 && upper && char.IsAsciiLetterLower(text[0]) ? char.ToUpperInvariant(text[0]) : text[i]);
        }
        return words.ToString();
    }

    static void Copy<T>(T[,] from, T[,] to, int base0, int base1) {
        for (int i = 0; i < from.GetLength(0); i++)
            for (int j = 0; j < from.GetLength(1); j++) to[base0 + i, base1 + j] = from[i, j];
    }

    static T[,,] Join<T>(T[,,] a, T[,,] b, int dimension, string mismatch) {
        Span<int> size = stackalloc int[3], shift = stackalloc int[3];
        for (int d = 0; d < 3; d++) {
            size[d] = a.GetLength(d);
            if (d != dimension && b.GetLength(d) != size[d]) throw new Exception(mismatch);
        }
        // Must be read before the next line enlarges size, for b begins where a ends. Joining
        // 2x3x4 and 2x5x4 along dimension 1 gives 2x8x4, with b shifted by 3 there.
        shift[dimension] = size[dimension];
        size[dimension] += b.GetLength(dimension);

        var joined = new T[size[0], size[1], size[2]];
        Copy(a, joined, 0, 0, 0);
        Copy(b, joined, shift[0], shift[1], shift[2]);
        return joined;
    }

    static void Copy<T>(T[,,] from, T[,,] to, int base0, int base1, int base2) {
        for (int i = 0; i < from.GetLength(0); i++)
            for (int j = 0; j < from.GetLength(1); j++)
                for (int k = 0; k < from.GetLength(2); k++) to[base0 + i, base1 + j, base2 + k] = from[i, j, k];
    }
}
