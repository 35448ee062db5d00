using Engine.Graphics;

namespace Engine.UI;

/// <summary>A component that changes how the graphic on its object is drawn.</summary>
public interface IMaterialModifier {
    /// <summary>Gives the material to use; asked whenever that of the graphic is marked.</summary>
    Material Modify(Material material);
}
