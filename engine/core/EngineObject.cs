using System.Collections.Concurrent;
using System.Reflection;

namespace Engine;

/// <summary>What scene objects, components and assets have in common: an id, a name, and an end.</summary>
public abstract class EngineObject {
    static int lastId;
    static readonly ConcurrentDictionary<(Type, string), MethodInfo?> methods = new();

    string name = "";

    /// <summary>Unique for the whole run, never 0.</summary>
    public int Id { get; } = Interlocked.Increment(ref lastId);

    /// <summary>A component's name is that of its object.</summary>
    public virtual string Name { get => name; set => name = value ?? ""; }

    /// <summary>Given to <see cref="Life.Destroy"/> and due in this frame: searches pass it over.</summary>
    internal bool IsLeaving;

    /// <summary>Destroyed. Use <see cref="Life.Alive"/>.</summary>
    internal volatile bool IsGone;

    /// <summary>The copy of this object while a tree is being copied.</summary>
    internal EngineObject? Twin;

    /// <summary>A list that somebody passed to be filled, empty; a new one when there is none.</summary>
    internal static List<T> Emptied<T>(List<T>? into) { into?.Clear(); return into ?? []; }

    /// <summary>Calls a method by name, with or without the argument; false when there is no such method.</summary>
    public virtual bool Call(string method, object? argument = null) {
        var found = methods.GetOrAdd((GetType(), method), static key => FindMethod(key.Item1, key.Item2));
        if (found == null) return false;
        try {
            found.Invoke(this, found.GetParameters().Length == 0 ? null : [argument]);
        } catch (Exception e) {
            Log.Exception(e is TargetInvocationException { InnerException: { } inner } ? inner : e, this);
        }
        return true;
    }

    /// <summary>Ends the object inside the call. Runs once, and sets <see cref="IsGone"/> when its callbacks are through.</summary>
    internal abstract void End();

    /// <summary>It may still be there after <see cref="End"/>, and then sets <see cref="IsGone"/> by itself.</summary>
    internal virtual bool EndsLate => false;

    /// <summary>What to say to whoever wants to destroy an object that can't be destroyed alone; none when it can.</summary>
    internal virtual string? WhyStays => null;

    /// <inheritdoc/>
    public sealed override bool Equals(object? other) => ReferenceEquals(this, other);

    /// <inheritdoc/>
    public sealed override int GetHashCode() => Id;

    /// <inheritdoc/>
    public override string ToString() => $"{Name} ({GetType().Name})";

    static MethodInfo? FindMethod(Type type, string name) {
        const BindingFlags all = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;
        MethodInfo? plain = null;
        for (var t = type; t != null && t != typeof(object); t = t.BaseType)
            foreach (var m in t.GetMethods(all)) {
                if (m.Name != name || m.IsGenericMethodDefinition) continue;
                int count = m.GetParameters().Length;
                if (count == 1) return m;
                if (count == 0) plain ??= m;
            }
        return plain;
    }
}
