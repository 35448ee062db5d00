/*
 * Reads, copies, compares and visits lists, one-dimensional arrays and string-keyed dictionaries
 * by handing each element to the form of the element type, so nested collections work by
 * recursion. StoredForm.Make builds these forms only when the element type has a form itself,
 * which is why items can't be null. Reading makes a new collection, while CopyInto refills the one
 * that a member without a setter holds.
 */
namespace Engine;

sealed class ListForm<T> : StoredForm<List<T>?> {
    readonly StoredForm<T> items = StoredForm.Of<T>()!;

    public override List<T>? Read(ContentNode node, List<T>? present, IContentReader reader) {
        if (node.IsNull) return null;
        var list = new List<T>(node.List.Count);
        // An element gets no present value, so a record in the list starts anew instead of keeping
        // what the old list had at that place.
        foreach (var item in node.List) list.Add(items.Read(item, default!, reader));
        return list;
    }

    public override List<T>? Copy(List<T>? value) {
        if (value == null) return null;
        var list = new List<T>(value.Count);
        foreach (var item in value) list.Add(items.Copy(item));
        return list;
    }

    public override bool IsLike(List<T>? first, List<T>? second) {
        // The references can only be equal here when both are null: null and null are alike, null
        // and an empty list are not, nor are 2 and 3 items.
        if (first == null || second == null || first.Count != second.Count) return first == second;
        for (int i = 0; i < first.Count; i++) if (!items.IsLike(first[i], second[i])) return false;
        return true;
    }

    public override void CopyInto(List<T>? from, List<T>? to) {
        // Clearing comes first, so the two must be different lists, or the items would be gone
        // before they are copied. A null source leaves the list empty.
        to!.Clear();
        foreach (var item in from ?? []) to.Add(items.Copy(item));
    }

    public override bool CanRefer => items.CanRefer;

    public override void Visit(ContentNode node, ContentVisitor visitor) => VisitItems(items, node, visitor);

    /// <summary>
    /// Arrays use this too. Null is a valid list value, so it passes without a fault.
    /// </summary>
    internal static void VisitItems(StoredForm items, ContentNode node, ContentVisitor visitor) {
        if (node.IsList) foreach (var item in node.List) items.Visit(item, visitor);
        else if (visitor.WantsFaults && !node.IsNull) visitor.Fault(node.Fault("expected a list"));
    }
}

sealed class ArrayForm<T> : StoredForm<T[]?> {
    readonly StoredForm<T> items = StoredForm.Of<T>()!;

    public override T[]? Read(ContentNode node, T[]? present, IContentReader reader) {
        if (node.IsNull) return null;
        var array = new T[node.List.Count];
        for (int i = 0; i < array.Length; i++) array[i] = items.Read(node.List[i], default!, reader);
        return array;
    }

    public override T[]? Copy(T[]? value) => value == null ? null : Array.ConvertAll(value, items.Copy);

    public override bool IsLike(T[]? first, T[]? second) {
        if (first == null || second == null || first.Length != second.Length) return first == second;
        for (int i = 0; i < first.Length; i++) if (!items.IsLike(first[i], second[i])) return false;
        return true;
    }

    public override void CopyInto(T[]? from, T[]? to) {
        // An array can't change its length: of 5 items, 3 go into an array of 3, while 2 items
        // leave its third as it was.
        for (int i = 0; i < Math.Min(from?.Length ?? 0, to!.Length); i++) to[i] = items.Copy(from![i]);
    }

    public override bool CanRefer => items.CanRefer;

    public override void Visit(ContentNode node, ContentVisitor visitor) => ListForm<T>.VisitItems(items, node, visitor);
}

sealed class MapForm<T> : StoredForm<Dictionary<string, T>?> {
    readonly StoredForm<T> items = StoredForm.Of<T>()!;

    public override Dictionary<string, T>? Read(ContentNode node, Dictionary<string, T>? present, IContentReader reader) {
        if (node.IsNull) return null;
        var map = new Dictionary<string, T>();
        foreach (var (name, value) in node.Members) map[name] = items.Read(value, default!, reader);
        return map;
    }

    public override Dictionary<string, T>? Copy(Dictionary<string, T>? value) {
        if (value == null) return null;
        // The comparer goes along, so that a map which ignores case still does so in the copy.
        var map = new Dictionary<string, T>(value.Count, value.Comparer);
        foreach (var (name, item) in value) map.Add(name, items.Copy(item));
        return map;
    }

    public override bool IsLike(Dictionary<string, T>? first, Dictionary<string, T>? second) {
        if (first == null || second == null || first.Count != second.Count) return first == second;
        // As the counts are equal, finding each name of the first in the second is enough; order
        // doesn't matter.
        foreach (var (name, item) in first) if (!second.TryGetValue(name, out var other) || !items.IsLike(item, other)) return false;
        return true;
    }

    public override void CopyInto(Dictionary<string, T>? from, Dictionary<string, T>? to) {
        to!.Clear();
        foreach (var (name, item) in from ?? []) to.Add(name, items.Copy(item));
    }

    public override bool CanRefer => items.CanRefer;

    public override void Visit(ContentNode node, ContentVisitor visitor) {
        if (node.IsObject) foreach (var (_, value) in node.Members) items.Visit(value, visitor);
        else if (visitor.WantsFaults && !node.IsNull) visitor.Fault(node.Fault("expected names with values"));
    }
}
