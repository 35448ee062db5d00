namespace Engine.Graphics;

/// <summary>The name of a shader value as a number that stays the same during the whole run.</summary>
public readonly record struct ValueName(int Id) {
    static readonly Dictionary<string, int> ids = [];
    static readonly List<string> names = [""];

    /// <summary>A text is as good as its number.</summary>
    public static implicit operator ValueName(string name) => new(IdOf(name));
    /// <summary>Numbers from <see cref="Shader.IdOf"/>.</summary>
    public static implicit operator ValueName(int id) => new(id);
    /// <summary>Its number.</summary>
    public static implicit operator int(ValueName name) => name.Id;

    /// <summary>The name itself.</summary>
    public override string ToString() => TextOf(Id);

    internal static int IdOf(string name) {
        lock (ids) {
            if (ids.TryGetValue(name, out int id)) return id;
            names.Add(name);
            ids.Add(name, names.Count - 1);
            return names.Count - 1;
        }
    }

    internal static string TextOf(int id) {
        lock (ids) return (uint)id < (uint)names.Count ? names[id] : "?";
    }
}

/// <summary>What a shader value holds.</summary>
public enum ValueKind {
    /// <summary>One number.</summary>
    Float,
    /// <summary>A whole number.</summary>
    Int,
    /// <summary>Up to four numbers.</summary>
    Vector,
    /// <summary>A colour, given as people see it.</summary>
    Colour,
    /// <summary>A matrix.</summary>
    Matrix,
    /// <summary>A texture of any class.</summary>
    Texture,
}

/// <summary>A value that a shader declares.</summary>
public readonly record struct KnownValue(string Name, ValueKind Kind);
