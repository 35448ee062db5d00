using System.Collections.Concurrent;
using System.Reflection;

namespace Engine;

/// <summary>How values of one type stand in content files, and how they are copied.</summary>
abstract class StoredForm {
    static readonly ConcurrentDictionary<Type, StoredForm?> all = new(StoredValues.All);

    /// <summary>The form of a type; none when content files can't hold it.</summary>
    public static StoredForm<T>? Of<T>() => (StoredForm<T>?)Of(typeof(T));

    /// <summary>Whether content files can hold values of this type.</summary>
    public static bool Fits(Type type) => Of(type) != null;

    public static StoredForm? Of(Type type) => all.GetOrAdd(type, static t => Make(t));

    /// <summary>Leads a visitor through a value.</summary>
    public abstract void Visit(ContentNode node, ContentVisitor visitor);

    /// <summary>The value that a text means, for tools. Throws a <see cref="ContentException"/>.</summary>
    public abstract object? ReadAny(ContentNode node, IContentReader reader);

    /// <summary>Whether there can be references in a value. Who only looks for those passes the others over.</summary>
    public virtual bool CanRefer => true;

    static StoredForm? Make(Type type) {
        if (type.IsEnum) return New(typeof(EnumForm<>), type);
        if (typeof(EngineObject).IsAssignableFrom(type)) return New(typeof(ReferenceForm<>), type);
        if (type.IsArray) return type.GetArrayRank() == 1 && Fits(type.GetElementType()!) ? New(typeof(ArrayForm<>), type.GetElementType()!) : null;
        if (type.IsGenericType && type.GetGenericTypeDefinition() == typeof(List<>))
            return Fits(type.GenericTypeArguments[0]) ? New(typeof(ListForm<>), type.GenericTypeArguments[0]) : null;
        if (type.IsGenericType && type.GetGenericTypeDefinition() == typeof(Dictionary<,>))
            return type.GenericTypeArguments[0] == typeof(string) && Fits(type.GenericTypeArguments[1])
                ? New(typeof(MapForm<>), type.GenericTypeArguments[1]) : null;
        return IsRecord(type) ? New(typeof(RecordForm<>), type) : null;
    }

    static StoredForm New(Type form, Type of) => (StoredForm)Activator.CreateInstance(form.MakeGenericType(of))!;

    static bool IsRecord(Type type) {
        if (type.IsInterface || type.IsPrimitive || type.IsPointer || type.IsByRefLike || typeof(Delegate).IsAssignableFrom(type)) return false;
        if (type.IsDefined(typeof(StoredAttribute), inherit: true)) return true;
        const BindingFlags own = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;
        for (var t = type; t != null && t != typeof(object); t = t.BaseType)
            if (t.GetMembers(own).Any(static m => m.IsDefined(typeof(StoredAttribute)))) return true;
        return false;
    }
}

abstract class StoredForm<T> : StoredForm {
    /// <summary>The value that a text means. What is left out of a record is as in the present value. Throws a <see cref="ContentException"/>.</summary>
    public abstract T Read(ContentNode node, T present, IContentReader reader);

    public override object? ReadAny(ContentNode node, IContentReader reader) => Read(node, default!, reader);

    /// <summary>For a member without a setter: fills the value that it has.</summary>
    public virtual void ReadInto(ContentNode node, T present, IContentReader reader) => CopyInto(Read(node, present, reader), present);

    /// <summary>A value that shares no list or record with the given one. References into a tree that is being copied lead into the copy.</summary>
    public virtual T Copy(T value) => value;

    /// <summary>A copy of the first value would be like the second one.</summary>
    public virtual bool IsLike(T first, T second) => EqualityComparer<T>.Default.Equals(first, second);

    /// <summary>For a member without a setter: gives the value that it has the contents of another one.</summary>
    public virtual void CopyInto(T from, T to) { }

    public override bool CanRefer => false;

    public override void Visit(ContentNode node, ContentVisitor visitor) {
        if (!visitor.WantsFaults) return;
        try { Read(node, default!, null!); } catch (ContentException e) { visitor.Fault(e); }
    }
}
