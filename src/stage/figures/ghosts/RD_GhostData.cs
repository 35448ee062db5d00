using Engine.Graphics;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>A still copy of one part of a figure.</summary>
public sealed class RD_GhostData {
    public SceneObject? sceneNode;
    public RD_Renderer? rdRenderer;
    public MeshRenderer? meshRenderer;
    /// <summary>Copies that were made together fade together.</summary>
    public int uid;

    /// <summary>Its mesh was made for it, as the figure stood.</summary>
    internal bool IsBaked;

    /// <summary>Whose numbers it counts among.</summary>
    internal GhostKind Kind;
}

/// <summary>Each kind of figure may have only so many.</summary>
enum GhostKind { Other, LocalPlayer, Important }
