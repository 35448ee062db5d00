/*
 * Reads, copies, compares and visits classes and structs member by member, as StoredType describes
 * them. RecordForm settles null, the class and the value to start from; StoredRecord works on any
 * object with names and values. Reading finds the class, makes or copies an object and fills it,
 * with AfterLoad as the last step. Structs travel in a box, so that setting members changes the
 * one value that is unboxed at the end.
 */
using System.Reflection;

namespace Engine;

/// <summary>A plain class or struct with stored members. "type" names a derived class.</summary>
sealed class RecordForm<T> : StoredForm<T?> {
    // Plain numbers are copied as a whole.
    static readonly bool isFlat = !System.Runtime.CompilerServices.RuntimeHelpers.IsReferenceOrContainsReferences<T>();

    public override T? Read(ContentNode node, T? present, IContentReader reader) {
        if (node.IsNull) return default;
        var type = StoredRecord.ClassOf(node, typeof(T));
        // The present object is copied, not changed, so with a=1, b=2 a text with only b=5 gives
        // a=1, b=5. This needs the class that the text means: without a "type" that is T, even if
        // the present object is of a derived class, and then a new T is made. Such a copy gets
        // AfterLoad twice, here and in Fill.
        object record = typeof(T).IsValueType ? present! : present != null && present.GetType() == type ? Copy(present)! : StoredRecord.New(node, type);
        StoredRecord.Fill(record, node, reader);
        return (T)record;
    }

    public override void ReadInto(ContentNode node, T? present, IContentReader reader) {
        // "type" isn't looked at here, since a member without a setter can't take an object of
        // another class.
        if (!node.IsObject) throw node.Fault("expected an object with names and values");
        StoredRecord.Fill(present!, node, reader);
    }

    public override T? Copy(T? value) {
        if (value == null || isFlat) return value;
        // The runtime class keeps a derived record whole. Members that aren't stored have what the
        // constructor gives them.
        object copy = Activator.CreateInstance(value.GetType(), nonPublic: true)!;
        StoredType.Of(value.GetType()).Copy(value, copy);
        (copy as IAfterLoad)?.AfterLoad();
        return (T)copy;
    }

    /// <summary>
    /// Flat structs compare as whole values, just as they are copied; others by class and stored
    /// members only.
    /// </summary>
    public override bool IsLike(T? first, T? second) =>
        first == null || second == null ? (object?)first == (object?)second
        : isFlat ? EqualityComparer<T>.Default.Equals(first, second)
        : first.GetType() == second.GetType() && StoredType.Of(first.GetType()).IsLike(first, second);

    public override void CopyInto(T? from, T? to) {
        StoredType.Of(to!.GetType()).Copy(from!, to);
        (to as IAfterLoad)?.AfterLoad();
    }

    /// <summary>
    /// Asking the members instead would never end for a class that holds itself; Visit sorts them
    /// out one by one.
    /// </summary>
    public override bool CanRefer => !isFlat;

    public override void Visit(ContentNode node, ContentVisitor visitor) {
        if (node.IsNull) return;
        try { StoredRecord.Visit(StoredRecord.ClassOf(node, typeof(T)), node, visitor, "type"); } catch (ContentException e) {
            if (visitor.WantsFaults) visitor.Fault(e);
        }
    }
}

/// <summary>What components, data assets and records have in common: names with values.</summary>
static class StoredRecord {
    /// <summary>The class that "type" names, or else the expected one.</summary>
    public static Type ClassOf(ContentNode node, Type expected) {
        if (!node.IsObject) throw node.Fault("expected an object with names and values");
        var type = expected;
        // A class with a stored member called "type" keeps that name for itself, and the expected
        // class is used.
        if (node.Get("type") is { } name && StoredType.Of(expected).Member("type") == null)
            type = StoredType.FindClass(name.Text, expected) ?? throw name.Fault(
                $"there is no class \"{name.Text}\" that is a {expected.Name}{Spelling.Hint(name.Text, StoredType.ClassNamesOf(expected))}");
        // This also catches an abstract expected class when the text names none.
        return type.IsAbstract ? throw node.Fault($"expected a \"type\": a class that is a {expected.Name}") : type;
    }

    public static object New(ContentNode node, Type type) {
        // Both failures become faults of the node, so that Fill can warn about them and go on with
        // the next member.
        try { return Activator.CreateInstance(type, nonPublic: true)!; }
        catch (MissingMethodException) { throw node.Fault($"a {type.Name} can't be made from a content file: it has no constructor without arguments"); }
        catch (TargetInvocationException e) { throw node.Fault($"a {type.Name} can't be made: {e.InnerException?.Message}"); }
    }

    /// <summary>Sets all members that the text has, in the order of their declaration. Unknown names are passed over.</summary>
    public static void Fill(object record, ContentNode node, IContentReader reader) {
        // The order of declaration counts, not that of the text, so a setter may rely on members
        // declared before it. The cast spares an enumerator on the heap and needs StoredType to
        // keep a List.
        foreach (var member in (List<StoredMember>)StoredType.Of(record.GetType()).Members) {
            if (node.Get(member.Name) is not { } value) continue;
            // A member that fails is left out with a warning; AfterLoad still runs, perhaps
            // without it.
            try { member.Read(record, value, reader); }
            catch (ContentException e) { reader.Warn(e.Message); }
            catch (Exception e) { reader.Warn(value.Fault($"{record.GetType().Name} refuses \"{member.Name}\": {e.Message}").Message); }
        }
        (record as IAfterLoad)?.AfterLoad();
    }

    /// <summary>Leads a visitor through all members. The names at the end mean something to whoever holds the record.</summary>
    public static void Visit(Type type, ContentNode node, ContentVisitor visitor, params ReadOnlySpan<string> known) {
        var stored = StoredType.Of(type);
        foreach (var member in (List<StoredMember>)stored.Members)
            if ((visitor.WantsFaults || member.Form!.CanRefer) && node.Get(member.Name) is { } value) member.Form!.Visit(value, visitor);
        if (!visitor.WantsFaults) return;
        // Fill passes over unknown names, so a misspelt one is reported only here.
        foreach (var (name, value) in node.Members)
            if (stored.Member(name) == null && !known.Contains(name)) visitor.Fault(value.Fault($"{type.Name} has no \"{name}\"{Instead(stored, name)}"));
    }

    /// <summary>
    /// Ends the message with a similar name, or else with all there are, as in "; it has width,
    /// height".
    /// </summary>
    static string Instead(StoredType type, string name) {
        var names = type.Members.Select(static m => m.Name).ToList();
        if (names.Count == 0) return ", nor anything else to set";
        return Spelling.Hint(name, names) is { Length: > 0 } near ? near : $"; it has {string.Join(", ", names)}";
    }
}
