using Engine.Graphics;

namespace Vexmoor.CustomScene.Runtime.Tests;

/// <summary>Decides which renderers share a command list.</summary>
public interface ICommandBufferBuilder {
    CommandList BeginRenderer(Renderer renderer);
    void EndRenderer();
}
