/*
 * Takes one command list at the first renderer and hands the same one to those after it.
 */
using Engine.Graphics;

namespace Vexmoor.CustomScene.Runtime.Tests;

/// <summary>One list for all.</summary>
public sealed class SingleCommandBufferBuilder : ICommandBufferBuilder {
    CommandList? _commandBuffer;

    public CommandList BeginRenderer(Renderer renderer) => _commandBuffer ??= CommandList.Take("SingleCommandBuffer");
    public void EndRenderer() { }
    /// <summary>
    /// Empty when no renderer came.
    /// </summary>
    public List<CommandList> Build() => _commandBuffer == null ? [] : [_commandBuffer];
}
