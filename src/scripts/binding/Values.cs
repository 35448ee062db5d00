namespace Client.Scripts;

/// <summary>The arguments of a call into scripts, by their own types, so that none is put into an object on the way.</summary>
interface IValues {
    static abstract int Count { get; }
    void Push(nint state);
}

/// <summary>No argument yet: each <see cref="And"/> adds one.</summary>
readonly struct Values : IValues {
    public static int Count => 0;
    public void Push(nint state) { }
    public Values<Values, T> And<T>(T value) => new(this, value);
}

/// <summary>Some arguments, and one more.</summary>
readonly struct Values<TFirst, TLast>(TFirst first, TLast last) : IValues where TFirst : struct, IValues {
    readonly TFirst first = first;
    readonly TLast last = last;

    public static int Count => TFirst.Count + 1;

    public void Push(nint state) {
        first.Push(state);
        Scripts.Push.Value(state, last);
    }

    public Values<Values<TFirst, TLast>, T> And<T>(T value) => new(this, value);
}
