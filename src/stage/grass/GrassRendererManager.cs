using Engine.Graphics;

namespace Vexmoor.CustomScene.Runtime.Grass;

/// <summary>All renderers of grass. The render feature reaches them through this.</summary>
public sealed class GrassRendererManager {
    GrassRendererManager() { }

    public static GrassRendererManager Instance { get; } = new();

    public List<GrassRenderer> Renderers { get; } = [];

    public void RegisterRenderer(GrassRenderer renderer) => Renderers.Add(renderer);
    public void UnregisterRenderer(GrassRenderer renderer) => Renderers.Remove(renderer);

    /// <summary>Begins to look what a camera sees.</summary>
    public void Culling(Camera camera) { foreach (var renderer in Renderers) renderer.Culling(camera); }

    /// <summary>Draws that.</summary>
    public void Render(CommandList commandBuffer) { foreach (var renderer in Renderers) renderer.GenerateCommandBuffer(commandBuffer); }
}
