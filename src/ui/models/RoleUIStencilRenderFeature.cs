/*
 * Draws one built-in cube for each active entry of UIModelRenderManager, placed before the opaque
 * pass, with that entry's matrix and stencil number. OnCreated logs an error when the material is
 * missing, and Draw then skips the pass.
 */
using Engine;
using Engine.Assets;
using Engine.Graphics;

namespace Client.UI;

/// <summary>Writes the panels that show models into the stencil, as boxes that nobody sees.</summary>
[Stored]
public sealed partial class RoleUIStencilRenderFeature : RenderFeature {
    static readonly ValueName ShaderStencilID = "_StencilValue";

    public Material? overrideMaterial;

    readonly ShaderValues values = new();
    Mesh? m_cubeMesh;

    public RoleUIStencilRenderFeature() => (Name, Position) = ("Role UI Stencil Pass", PassPosition.BeforeOpaque);

    protected override void OnCreated() { if (!overrideMaterial.Alive()) Log.Error("Cube Material is null"); }

    protected override void Draw(RenderView view, CommandList commands) {
        // The cube is looked up on the first draw and kept; a lookup that gave null is tried
        // again.
        if (!overrideMaterial.Alive() || (m_cubeMesh ??= Asset.BuiltIn<Mesh>("Cube")) is not { } cube) return;
        for (int i = 0; i < UIModelRenderManager.GetActiveCubeCount(); i++) {
            values.SetInt(ShaderStencilID, UIModelRenderManager.GetCubeStencilId(i));
            commands.Draw(cube, UIModelRenderManager.GetCubeMatrix(i), overrideMaterial, values: values);      // keeps the values of this moment
        }
    }
}
