/*
 * Records and runs extra draws of a group of meshes in every frame, through either one command
 * list or one per renderer. OnUpdate keeps the feature in the pipeline, which calls Draw; Draw
 * picks a builder by isSingle, has BuildCommandBuffer fill its lists, then runs and disposes of
 * them. Switching the mode only sets the flag, so it takes effect at the next Draw.
 */
using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Vexmoor.CustomScene.Runtime.Tests;

/// <summary>
/// Draws all meshes below an object once more in each frame, moved by its own place, to see what many command lists cost
/// beside a single one.
/// </summary>
public sealed partial class CommandBufferPerformanceTest : Component {
    [Stored] public Transform? RenderingRoot { get; set; }

    readonly List<MeshRenderer> _allMeshRenderers = [];
    readonly DrawnByComponent feature;
    List<CommandList> commandBuffers = [];
    bool isSingle;

    public CommandBufferPerformanceTest() => feature = new((view, _) => Draw(view));

    /// <summary>
    /// Gathered once: renderers added later aren't drawn, and those destroyed since are skipped
    /// while recording.
    /// </summary>
    protected override void OnStart() { if (RenderingRoot.Alive()) RenderingRoot.SceneObject.GetAllBelow(into: _allMeshRenderers); }

    protected override void OnEnabled() => BuildMultiCommandBuffer();
    protected override void OnUpdate() => feature.Show(true);

    protected override void OnDisabled() {
        feature.Show(false);
        ClearCommandBuffers();
    }

    public void BuildSingleCommandBuffer() => isSingle = true;
    public void BuildMultiCommandBuffer() => isSingle = false;

    // Lists are empty after they have run, and so are recorded in each frame.
    void Draw(RenderView view) {
        if (isSingle) {
            var builder = new SingleCommandBufferBuilder();
            BuildCommandBuffer(view, _allMeshRenderers, builder);
            commandBuffers = builder.Build();
        } else {
            var builder = new MultiCommandBufferBuilder();
            BuildCommandBuffer(view, _allMeshRenderers, builder);
            commandBuffers = builder.Build();
        }
        foreach (var commands in commandBuffers) commands.Run();
        ClearCommandBuffers();
    }

    void BuildCommandBuffer(RenderView view, List<MeshRenderer> renderers, ICommandBufferBuilder builder) {
        foreach (var renderer in renderers) {
            if (!renderer.Alive()) continue;
            var commands = builder.BeginRenderer(renderer);
            // Set for each renderer, since with the multi builder each has a fresh list that knows
            // no target or camera.
            commands.SetTarget(view.Picture);
            commands.SetCamera(view.WorldToView, view.Projection);
            // A mesh with 3 parts and 2 materials gets 2 draws; an empty material slot is passed
            // over.
            if (renderer.Mesh is { } mesh && mesh.Alive())
                for (int part = 0; part < Math.Min(mesh.PartCount, renderer.Materials.Count); part++)
                    if (renderer.Materials[part] is { } material) commands.Draw(mesh, Transform.LocalToWorld * renderer.Transform.LocalToWorld, material, part);
            builder.EndRenderer();
        }
    }

    public void ClearCommandBuffers() {
        foreach (var commands in commandBuffers) commands.Dispose();
        // A new list, so that a second call doesn't dispose of the same ones again.
        commandBuffers = [];
    }
}
