using Engine.Graphics;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Draws one part of a figure, with materials of its own.</summary>
public sealed partial class RD_Renderer : Component {
    /// <summary>Copies that belong to this part.</summary>
    public readonly List<Material> m_kMaterials = [];
}
