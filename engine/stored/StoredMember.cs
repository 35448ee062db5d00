namespace Engine;

/// <summary>One stored member of a class. Tools read and write it as an object; loading and copying use typed accessors.</summary>
public abstract class StoredMember {
    private protected StoredMember(string name, Type type) => (Name, Type) = (name, type);

    /// <summary>The name in content files.</summary>
    public string Name { get; }

    /// <summary>What it holds.</summary>
    public Type Type { get; }

    /// <summary>The present value of a member of this object.</summary>
    public abstract object? Get(object owner);

    /// <summary>Sets the member of this object. A list or record without a setter takes over what the given one holds.</summary>
    public abstract void Set(object owner, object? value);

    /// <summary>The form of its values in content files; none when they can't be stored.</summary>
    internal abstract StoredForm? Form { get; }

    /// <summary>Sets the member from a content file. Throws a <see cref="ContentException"/> when the text doesn't fit.</summary>
    internal abstract void Read(object owner, ContentNode node, IContentReader reader);
}

/// <summary>A member of a class that has no accessors from the compiler.</summary>
abstract class ReflectedMember(string name, Type type) : StoredMember(name, type) {
    /// <summary>Gives the member of one object the value that another one has.</summary>
    public abstract void Copy(object from, object to);

    /// <summary>A copy would change nothing.</summary>
    public abstract bool IsLike(object from, object to);
}

sealed class ReflectedMember<TOwner, T>(string name, Func<TOwner, T> get, Action<TOwner, T>? set) : ReflectedMember(name, typeof(T)) where TOwner : class {
    readonly StoredForm<T>? form = StoredForm.Of<T>();

    internal override StoredForm? Form => form;

    public override object? Get(object owner) => get((TOwner)owner);

    public override void Set(object owner, object? value) {
        if (set != null) set((TOwner)owner, (T)value!);
        else if (get((TOwner)owner) is { } present && value is T given) form!.CopyInto(given, present);
    }

    internal override void Read(object owner, ContentNode node, IContentReader reader) {
        var to = (TOwner)owner;
        var present = get(to);
        if (set != null) set(to, form!.Read(node, present, reader));
        else if (present != null) form!.ReadInto(node, present, reader);
    }

    public override bool IsLike(object from, object to) => form!.IsLike(get((TOwner)from), get((TOwner)to));

    public override void Copy(object from, object to) {
        var value = get((TOwner)from);
        if (set != null) set((TOwner)to, form!.Copy(value));
        else if (value != null && get((TOwner)to) is { } present) form!.CopyInto(value, present);
    }
}
