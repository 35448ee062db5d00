using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Motion;

namespace UIAnimation;

/// <summary>
/// How a puppet looked before somebody began to change it. All who change it at once do so on the same copies of its materials; when the last one has
/// ended, it looks as before.
/// </summary>
sealed class PuppetLook {
    static readonly Dictionary<PuppetGraphic, PuppetLook> changed = [];

    readonly PuppetGraphic graphic;
    readonly Material? own;                             // of one that isn't drawn into a texture
    readonly List<PuppetMaterial> materials = [];
    readonly List<int> passes = [];
    readonly Colour colour;
    int users;

    PuppetLook(PuppetGraphic graphic) {
        this.graphic = graphic;
        Display = graphic.SceneObject.Get<PuppetDisplay>();
        if (Display == null) {
            own = graphic.Material;
            Copies.Add(graphic.Material = graphic.DrawnMaterial.Copy());
            return;
        }
        (colour, passes) = (Display.Colour, Display.Passes);
        materials.AddRange(Display.Materials);
        Display.Materials.Clear();
        foreach (var pair in materials) {
            var copy = pair.Material.Alive() ? pair.Material.Copy() : null;
            if (copy != null) Copies.Add(copy);
            Display.Materials.Add(new() { Texture = pair.Texture, Material = copy });
        }
    }

    /// <summary>What draws the puppet, if it is drawn into a texture first.</summary>
    public PuppetDisplay? Display { get; }

    /// <summary>What it is drawn with meanwhile.</summary>
    public List<Material> Copies { get; } = [];

    /// <summary>Somebody begins to change a puppet; <see cref="End"/> once for each.</summary>
    public static PuppetLook Begin(PuppetGraphic graphic) {
        if (!changed.TryGetValue(graphic, out var look)) changed[graphic] = look = new(graphic);
        look.users++;
        return look;
    }

    public void End() {
        if (--users > 0) return;
        changed.Remove(graphic);
        if (Display.Alive()) {
            Display.Materials.Clear();
            Display.Materials.AddRange(materials);
            (Display.Colour, Display.Passes) = (colour, passes);
        } else if (Display is null && graphic.Alive()) graphic.Material = own;
        foreach (var copy in Copies) copy.DestroyNow();
    }
}
