using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Motion;

namespace UIAnimation;

/// <summary>Puts copies in the place of a display's materials for a while, and gives everything back as it was.</summary>
sealed class DisplayLoan(MaterialPool pool) {
    readonly List<PuppetMaterial> materials = [];
    Colour colour;
    List<int> passes = [];

    /// <summary>Whose materials they are; none while nothing is lent.</summary>
    public PuppetDisplay? Display { get; private set; }
    public List<Material> Copies { get; } = [];

    public void Begin(PuppetDisplay display) {
        (Display, colour, passes) = (display, display.Colour, display.Passes);
        materials.AddRange(display.Materials);
        display.Materials.Clear();
        foreach (var pair in materials) {
            var copy = pair.Material.Alive() ? pool.Take(pair.Material) : null;
            if (copy != null) Copies.Add(copy);
            display.Materials.Add(new() { Texture = pair.Texture, Material = copy });
        }
    }

    public void End() {
        if (Display.Alive()) {
            Display.Materials.Clear();
            Display.Materials.AddRange(materials);
            (Display.Colour, Display.Passes) = (colour, passes);
        }
        foreach (var copy in Copies) pool.GiveBack(copy);
        Copies.Clear();
        materials.Clear();
        Display = null;
    }
}
