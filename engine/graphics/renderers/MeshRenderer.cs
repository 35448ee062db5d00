/*
 * Queues one draw per mesh part that has a material slot, and gives the base class the mesh's box
 * unless local bounds were set.
 */
namespace Engine.Graphics;

/// <summary>Shows a mesh at the place of its object.</summary>
public sealed partial class MeshRenderer : Renderer {
    /// <summary>What it shows.</summary>
    [Stored] public Mesh? Mesh { get; set { field = value; Wake(); } }

    /// <inheritdoc/>
    protected internal override void Collect(DrawQueue queue) {
        if (!Mesh.Alive()) return;
        // With three parts and two materials, only parts 0 and 1 are queued.
        for (int i = 0; i < Math.Min(Mesh.PartCount, Materials.Count); i++) queue.Add(Mesh, Transform.LocalToWorld, Materials[i], i, GivenValues);
    }

    private protected override Bounds OwnBounds => Mesh.Alive() ? Mesh.Bounds : default;
    internal override bool TellsChanges => true;
    internal override Mesh? PlainMesh => Mesh.Alive() ? Mesh : null;
    /// <summary>
    /// Adding the mesh's count lets a change of its box show without anything being set here.
    /// </summary>
    internal override int BoundsVersion => base.BoundsVersion + (Mesh?.BoundsVersion ?? 0);
}
