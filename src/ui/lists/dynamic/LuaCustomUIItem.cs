using System.Numerics;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>A cell that scripts fill, as large as one of its parts.</summary>
public sealed partial class LuaCustomUIItem : DynamicListItem {
    [Stored] public UIRect? item;

    /// <inheritdoc/>
    public override Vector2 ComputeItemSize(object? data) => item!.Size;
}
