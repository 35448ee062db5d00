using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Moves the mask in the materials of some images up and down.</summary>
public sealed partial class OnHookSlider : Component {
    static readonly ValueName offsetName = "_Mask_Offset2";

    [Stored] public Image[] imgs = [];

    /// <summary>How far the mask is moved. Images without a material of their own have none.</summary>
    public void SetOnHookSliderValue(float value) {
        foreach (var image in imgs ?? []) if (image.Alive() && image.Material.Alive()) image.Material.SetVector(offsetName, new(0, value, 0, 0));
    }
}
