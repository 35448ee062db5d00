using System.Collections.Concurrent;
using System.Reflection;

namespace Engine;

/// <summary>Finds what references in a content file mean, and takes note of what doesn't fit.</summary>
interface IContentReader {
    /// <summary>The object or asset that a text refers to; none when it is empty or can't be found.</summary>
    EngineObject? Find(ContentNode reference, Type type);

    /// <summary>Something in the file doesn't fit; the rest of it is read all the same.</summary>
    void Warn(string text);
}

/// <summary>Is led through a content file without anything being made.</summary>
abstract class ContentVisitor {
    /// <summary>A text that stands for an object or asset of this class.</summary>
    public abstract void Reference(ContentNode node, Type type);

    /// <summary>True to be told everything that is wrong, also what reading the file finds again, and unknown names.</summary>
    public virtual bool WantsFaults => false;

    /// <summary>Something in the file doesn't fit.</summary>
    public abstract void Fault(ContentException fault);
}

/// <summary>How values of one type stand in content files, and how they are copied.</summary>
abstract class StoredForm {
    static readonly ConcurrentDictionary<Type, StoredForm?> all = new(PlainForms.All);

    /// <summary>The form of a type; none when content files can't hold it.</summary>
    public static StoredForm<T>? Of<T>() => (StoredForm<T>?)Of(typeof(T));

    /// <summary>Whether content files can hold values of this type.</summary>
    public static bool Fits(Type type) => Of(type) != null;

    public static StoredForm? Of(Type type) => all.GetOrAdd(type, static t => Make(t));

    /// <summary>Leads a visitor through a value.</summary>
    public abstract void Visit(ContentNode node, ContentVisitor visitor);

    /// <summary>Whether there can be references in a value. Who only looks for those passes the others over.</summary>
    public virtual bool CanRefer => true;

    static StoredForm? Make(Type type) {
        if (type.IsEnum) return New(typeof(EnumForm<>), type);
        if (typeof(EngineObject).IsAssignableFrom(type)) return New(typeof(ReferenceForm<>), type);
        if (type.IsArray) return type.GetArrayRank() == 1 && Fits(type.GetElementType()!) ? New(typeof(ArrayForm<>), type.GetElementType()!) : null;
        if (type.IsGenericType && type.GetGenericTypeDefinition() == typeof(List<>)) return Fits(type.GenericTypeArguments[0]) ? New(typeof(ListForm<>), type.GenericTypeArguments[0]) : null;
        if (type.IsGenericType && type.GetGenericTypeDefinition() == typeof(Dictionary<,>))
            return type.GenericTypeArguments[0] == typeof(string) && Fits(type.GenericTypeArguments[1]) ? New(typeof(MapForm<>), type.GenericTypeArguments[1]) : null;
        return IsRecord(type) ? New(typeof(RecordForm<>), type) : null;
    }

    static StoredForm New(Type form, Type of) => (StoredForm)Activator.CreateInstance(form.MakeGenericType(of))!;

    static bool IsRecord(Type type) {
        if (type.IsInterface || type.IsPrimitive || type.IsPointer || type.IsByRefLike || typeof(Delegate).IsAssignableFrom(type)) return false;
        if (type.IsDefined(typeof(StoredAttribute), inherit: true)) return true;
        for (var t = type; t != null && t != typeof(object); t = t.BaseType)
            if (t.GetMembers(BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly).Any(static m => m.IsDefined(typeof(StoredAttribute)))) return true;
        return false;
    }
}

abstract class StoredForm<T> : StoredForm {
    /// <summary>The value that a text means. What is left out of a record is as in the present value. Throws a <see cref="ContentException"/>.</summary>
    public abstract T Read(ContentNode node, T present, IContentReader reader);

    /// <summary>For a member without a setter: fills the value that it has.</summary>
    public virtual void ReadInto(ContentNode node, T present, IContentReader reader) => CopyInto(Read(node, present, reader), present);

    /// <summary>A value that shares no list or record with the given one. References into a tree that is being copied lead into the copy.</summary>
    public virtual T Copy(T value) => value;

    /// <summary>For a member without a setter: gives the value that it has the contents of another one.</summary>
    public virtual void CopyInto(T from, T to) { }

    public override bool CanRefer => false;

    public override void Visit(ContentNode node, ContentVisitor visitor) {
        if (!visitor.WantsFaults) return;
        try { Read(node, default!, null!); } catch (ContentException e) { visitor.Fault(e); }
    }
}

sealed class EnumForm<T> : StoredForm<T> where T : struct, Enum {
    public override T Read(ContentNode node, T present, IContentReader reader) =>
        node.IsText && node.Text is { Length: > 0 } text && !char.IsAsciiDigit(text[0]) && text[0] != '-' && Enum.TryParse<T>(text, out var value) ? value
        : throw node.Fault($"expected one of {string.Join(", ", Enum.GetNames<T>())}");
}

/// <summary>An object or asset, by "#id" or by the path of its file.</summary>
sealed class ReferenceForm<T> : StoredForm<T?> where T : EngineObject {
    public override T? Read(ContentNode node, T? present, IContentReader reader) {
        if (node.IsNull) return null;
        if (!node.IsText) throw node.Fault($"expected a text that names a {typeof(T).Name}");
        return reader.Find(node, typeof(T)) as T;
    }

    public override T? Copy(T? value) => value?.Twin is T twin ? twin : value;

    public override bool CanRefer => true;

    public override void Visit(ContentNode node, ContentVisitor visitor) {
        if (node.IsText) { if (!node.IsEmpty) visitor.Reference(node, typeof(T)); }
        else if (visitor.WantsFaults && !node.IsNull) visitor.Fault(node.Fault($"expected a text that names a {typeof(T).Name}"));
    }
}

sealed class ListForm<T> : StoredForm<List<T>?> {
    readonly StoredForm<T> items = StoredForm.Of<T>()!;

    public override List<T>? Read(ContentNode node, List<T>? present, IContentReader reader) {
        if (node.IsNull) return null;
        var list = new List<T>(node.List.Count);
        foreach (var item in node.List) list.Add(items.Read(item, default!, reader));
        return list;
    }

    public override List<T>? Copy(List<T>? value) {
        if (value == null) return null;
        var list = new List<T>(value.Count);
        foreach (var item in value) list.Add(items.Copy(item));
        return list;
    }

    public override void CopyInto(List<T>? from, List<T>? to) {
        to!.Clear();
        foreach (var item in from ?? []) to.Add(items.Copy(item));
    }

    public override bool CanRefer => items.CanRefer;

    public override void Visit(ContentNode node, ContentVisitor visitor) => VisitItems(items, node, visitor);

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

    public override void CopyInto(T[]? from, T[]? to) {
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
        var map = new Dictionary<string, T>(value.Count, value.Comparer);
        foreach (var (name, item) in value) map.Add(name, items.Copy(item));
        return map;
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

/// <summary>A plain class or struct with stored members. "type" names a derived class.</summary>
sealed class RecordForm<T> : StoredForm<T?> {
    // Plain numbers are copied as a whole.
    static readonly bool isFlat = !System.Runtime.CompilerServices.RuntimeHelpers.IsReferenceOrContainsReferences<T>();

    public override T? Read(ContentNode node, T? present, IContentReader reader) {
        if (node.IsNull) return default;
        var type = StoredRecord.ClassOf(node, typeof(T));
        object record = typeof(T).IsValueType ? present! : present != null && present.GetType() == type ? Copy(present)! : StoredRecord.New(node, type);
        StoredRecord.Fill(record, node, reader);
        return (T)record;
    }

    public override void ReadInto(ContentNode node, T? present, IContentReader reader) {
        if (!node.IsObject) throw node.Fault("expected an object with names and values");
        StoredRecord.Fill(present!, node, reader);
    }

    public override T? Copy(T? value) {
        if (value == null || isFlat) return value;
        object copy = Activator.CreateInstance(value.GetType(), nonPublic: true)!;
        StoredType.Of(value.GetType()).Copy(value, copy);
        (copy as IAfterLoad)?.AfterLoad();
        return (T)copy;
    }

    public override void CopyInto(T? from, T? to) {
        StoredType.Of(to!.GetType()).Copy(from!, to);
        (to as IAfterLoad)?.AfterLoad();
    }

    public override bool CanRefer => !isFlat;

    public override void Visit(ContentNode node, ContentVisitor visitor) {
        if (node.IsNull) return;
        try { StoredRecord.Visit(StoredRecord.ClassOf(node, typeof(T)), node, visitor, "type"); } catch (ContentException e) { if (visitor.WantsFaults) visitor.Fault(e); }
    }
}

/// <summary>What components, data assets and records have in common: names with values.</summary>
static class StoredRecord {
    /// <summary>The class that "type" names, or else the expected one.</summary>
    public static Type ClassOf(ContentNode node, Type expected) {
        if (!node.IsObject) throw node.Fault("expected an object with names and values");
        var type = expected;
        if (node.Get("type") is { } name && StoredType.Of(expected).Member("type") == null)
            type = StoredType.FindClass(name.Text, expected) ?? throw name.Fault($"there is no class \"{name.Text}\" that is a {expected.Name}");
        return type.IsAbstract ? throw node.Fault($"expected a \"type\": a class that is a {expected.Name}") : type;
    }

    public static object New(ContentNode node, Type type) {
        try { return Activator.CreateInstance(type, nonPublic: true)!; }
        catch (MissingMethodException) { throw node.Fault($"a {type.Name} can't be made from a content file: it has no constructor without arguments"); }
        catch (TargetInvocationException e) { throw node.Fault($"a {type.Name} can't be made: {e.InnerException?.Message}"); }
    }

    /// <summary>Sets all members that the text has, in the order of their declaration. Unknown names are passed over.</summary>
    public static void Fill(object record, ContentNode node, IContentReader reader) {
        foreach (var member in (List<StoredMember>)StoredType.Of(record.GetType()).Members) {
            if (node.Get(member.Name) is not { } value) continue;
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
        foreach (var (name, value) in node.Members)
            if (stored.Member(name) == null && !known.Contains(name)) visitor.Fault(value.Fault($"{type.Name} has no \"{name}\"{Instead(stored, name)}"));
    }

    static string Instead(StoredType type, string name) {
        var names = type.Members.Select(static m => m.Name).ToList();
        if (names.Count == 0) return ", nor anything else to set";
        return names.Find(n => n.Equals(name, StringComparison.OrdinalIgnoreCase)) is { } near ? $": write \"{near}\"" : $"; it has {string.Join(", ", names)}";
    }
}
