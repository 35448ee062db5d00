using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Stage;

/// <summary>The bright rim of a material.</summary>
readonly record struct Rim(int On, Colour Colour, float Offset, float Scale) {
    static readonly ValueName toggle = "_Selected", colour = "_SelectedOutColor", offset = "_FresnelOffset", scale = "_FresnelScale";

    public static bool IsFor(Material material) => material.Has(toggle);

    public static Rim Of(Material material) => new(material.GetInt(toggle), material.GetColour(colour), material.GetFloat(offset), material.GetFloat(scale));

    public void Give(Material material) {
        material.SetInt(toggle, On);
        material.SetColour(colour, Colour);
        material.SetFloat(offset, Offset);
        material.SetFloat(scale, Scale);
    }
}

/// <summary>
/// The rims of one part while cutscenes show theirs on it. What it has for itself is kept here, also what is given to it meanwhile, until the last
/// cutscene lets go.
/// </summary>
sealed class LentRims {
    readonly Dictionary<Material, Rim> own = [];
    int borrowers;

    /// <summary>For one borrower more.</summary>
    public void Lend(List<Material> materials) {
        borrowers++;
        Take(materials);
    }

    /// <summary>Materials have come since.</summary>
    public void Take(List<Material> materials) {
        foreach (var material in materials) if (material.Alive() && Rim.IsFor(material)) own.TryAdd(material, Rim.Of(material));
    }

    public void Show(Rim rim) { foreach (var material in own.Keys) if (material.Alive()) rim.Give(material); }

    /// <summary>True when nobody has them any more.</summary>
    public bool TakeBack() {
        if (--borrowers > 0) return false;
        foreach (var (material, rim) in own) if (material.Alive()) rim.Give(material);
        return true;
    }

    public bool Has(Material material) => own.ContainsKey(material);
    public Rim this[Material material] { get => own[material]; set => own[material] = value; }
}
