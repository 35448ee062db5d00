using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Stage;

/// <summary>A renderer's own copy of its material, whose colour can be changed and comes back.</summary>
readonly struct TintedMaterial {
    static readonly ValueName _BaseColor = "_BaseColor";

    readonly Material? material;
    readonly Colour m_kOriginalColor;

    public TintedMaterial(Renderer? renderer) {
        material = renderer?.OwnMaterial();
        if (HasColour) m_kOriginalColor = material!.GetColour(_BaseColor);
    }

    public bool HasColour => material.Alive() && material.Has(_BaseColor);

    /// <summary>None: the colour that it had.</summary>
    public void Set(Colour? colour) { if (HasColour) material!.SetColour(_BaseColor, colour ?? m_kOriginalColor); }
}
