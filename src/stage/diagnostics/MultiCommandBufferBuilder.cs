/*
 * Takes a new command list for each renderer and keeps them in the order the renderers came.
 */
using Engine.Graphics;

namespace Vexmoor.CustomScene.Runtime.Tests;

/// <summary>A list for each.</summary>
public sealed class MultiCommandBufferBuilder : ICommandBufferBuilder {
    readonly List<CommandList> _commandBuffer = [];

    public CommandList BeginRenderer(Renderer renderer) {
        _commandBuffer.Add(CommandList.Take());
        return _commandBuffer[^1];
    }

    public void EndRenderer() { }
    public List<CommandList> Build() => _commandBuffer;
}
