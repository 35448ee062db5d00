/*
 * Halves the range from low up to, but not including, high until a key matches or nothing is left;
 * a count of 0 or less gives -1.
 */
namespace Format;

public static class SearchUtils {
    /// <summary>The index of an equal key in a sorted block, or -1.</summary>
    public static int BinarySearch<T, TTypeInfo>(T key, TTypeInfo typeInfo, Offset offset, int count)
        where T : IComparable<T> where TTypeInfo : struct, ITypeInfo<T> {
        int low = 0, high = count;
        while (low < high) {
            // The unsigned shift keeps the middle right even when the sum passes int.MaxValue.
            int middle = (low + high) >>> 1;
            int order = key.CompareTo(typeInfo.ReadAsField(offset.Element(0, middle, typeInfo.Size)));
            if (order == 0) return middle;
            if (order < 0) high = middle;
            else low = middle + 1;
        }
        return -1;
    }
}
