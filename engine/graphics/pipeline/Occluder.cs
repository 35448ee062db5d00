using Engine.Scenes;

namespace Engine.Graphics;

/// <summary>
/// A solid block inside of a wall, a house or a hill: cameras leave out what lies wholly behind it. It must not stick out of what is drawn there.
/// </summary>
public sealed partial class Occluder : Component {
    internal static readonly List<Occluder> All = [];

    /// <summary>The middle of the block.</summary>
    [Stored] public Vector3 Centre { get; set; }
    /// <summary>Its whole size.</summary>
    [Stored] public Vector3 Size { get; set; } = Vector3.One;
    /// <summary>The layers that it hides. Leave out whoever shows through walls, such as figures with an outline.</summary>
    [Stored] public LayerMask Hides { get; set; } = ~0;

    /// <inheritdoc/>
    protected override void OnEnabled() => All.Add(this);

    /// <inheritdoc/>
    protected override void OnDisabled() => All.Remove(this);
}
