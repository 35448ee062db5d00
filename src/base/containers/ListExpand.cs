using System.Text;

namespace Vexmoor;

public static class ListExpand {
    /// <summary>The texts of the elements from start to end, both included, joined; a negative end means the last.</summary>
    public static string ListToString<T>(this IList<T> list, string split = "\r\n", int start = 0, int end = -1) {
        if (end < 0) end = list.Count - 1;
        var text = new StringBuilder();
        for (int i = start; i <= end; i++) {
            if (i > start) text.Append(split);
            text.Append(list[i]?.ToString() ?? "null");
        }
        return text.ToString();
    }
}
