namespace Engine;

/// <summary>What the compiler writes for every partial class with stored members; only generated code makes one.</summary>
public sealed class StoredAccess {
    internal const string MethodName = "GeneratedStoredMembers";

    /// <summary>Copies the members from this number on, and counts it up on the way. With changes, only those that differ and that these take.</summary>
    public delegate void CopyMembers(object from, object to, StoredChanges? changes, ref int member);
    /// <summary>Sets one member from a content file.</summary>
    public delegate void ReadMember(object owner, int member, Text text);

    internal readonly StoredMember[] Members;
    internal readonly CopyMembers Copy;

    /// <summary>The names in content files, one a line, and what the members hold.</summary>
    public StoredAccess(Type owner, string names, Type[] types, CopyMembers copy, ReadMember read) {
        Copy = copy;
        Members = new StoredMember[types.Length];
        string[] each = names.Split('\n');
        for (int i = 0; i < types.Length; i++) Members[i] = new Member(owner, each[i], types[i], i, read);
    }

    /// <summary>A value that shares no list or record with the given one.</summary>
    public static T Copied<T>(T value) => Form<T>.Own.Copy(value);

    /// <summary>A copy of the first value would be like the second one.</summary>
    public static bool IsLike<T>(T first, T second) => Form<T>.Own.IsLike(first, second);

    /// <summary>Gives a list or record the contents of another one.</summary>
    public static void CopyInto<T>(T from, T to) { if (from != null && to != null) Form<T>.Own.CopyInto(from, to); }

    /// <summary>What a content file says about one member.</summary>
    public readonly struct Text {
        readonly ContentNode node;
        readonly IContentReader reader;

        internal Text(ContentNode node, IContentReader reader) => (this.node, this.reader) = (node, reader);

        /// <summary>The value; what a record leaves out is as in the present one.</summary>
        public T Read<T>(T present) => Form<T>.Own.Read(node, present, reader);

        /// <summary>Fills the list or record that a member without a setter has.</summary>
        public void ReadInto<T>(T present) { if (present != null) Form<T>.Own.ReadInto(node, present, reader); }
    }

    static class Form<T> { public static readonly StoredForm<T> Own = StoredForm.Of<T>()!; }

    sealed class Member(Type owner, string name, Type type, int number, ReadMember read) : StoredMember(name, type) {
        StoredMember? reflected;                        // tools may take their time

        StoredMember Reflected => reflected ??= StoredType.ByReflection(owner).First(m => m.Name == Name);

        internal override StoredForm? Form => StoredForm.Of(Type);

        public override object? Get(object owner) => Reflected.Get(owner);

        public override void Set(object owner, object? value) => Reflected.Set(owner, value);

        internal override void Read(object owner, ContentNode node, IContentReader reader) => read(owner, number, new(node, reader));
    }
}
