namespace Engine;

/// <summary>A layer mask: a set of layers, one bit each.</summary>
public readonly record struct LayerMask(int Bits) {
    /// <summary>A mask is a number to whoever wants one.</summary>
    public static implicit operator LayerMask(int bits) => new(bits);

    /// <summary>A number is a mask.</summary>
    public static implicit operator int(LayerMask mask) => mask.Bits;

    /// <summary>True when the layer is in the set.</summary>
    public bool Has(int layer) => (Bits >> layer & 1) != 0;
}

/// <summary>The names of the 32 layers. The client gives them before the first scene.</summary>
public static class Layers {
    static readonly string[] names = Enumerable.Repeat("", 32).ToArray();

    /// <summary>What no camera draws that wasn't told to.</summary>
    public static LayerMask Unseen { get; set; }

    /// <summary>Names a layer.</summary>
    public static void SetName(int layer, string name) => names[layer] = name;

    /// <summary>The name of a layer, empty when it has none.</summary>
    public static string Name(int layer) => layer is >= 0 and < 32 ? names[layer] : "";

    /// <summary>The number of a named layer, -1 when unknown.</summary>
    public static int Number(string name) => name.Length == 0 ? -1 : Array.IndexOf(names, name);

    /// <summary>The set of the named layers; unknown names add nothing.</summary>
    public static LayerMask Mask(params string[] layers) {
        int bits = 0;
        foreach (string name in layers)
            if (Number(name) is >= 0 and var layer) bits |= 1 << layer;
        return bits;
    }

    /// <summary>The names that were given.</summary>
    internal static List<string> Known => [.. names.Where(static n => n.Length > 0)];

    /// <summary>All that <see cref="SetName"/> has set.</summary>
    public static string[] State { get => [.. names]; set => value.CopyTo(names, 0); }

    internal static void Reset() {
        Array.Fill(names, "");
        Unseen = 0;
    }
}
