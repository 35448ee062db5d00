using Engine;
using Engine.Scenes;

namespace Client.UI;

/// <summary>Marks an item of a <see cref="UIDynamicContainer"/>.</summary>
public sealed partial class UIDynamicItem : Component {
    /// <summary>What it does.</summary>
    [Stored] public UIDynamicInteractBase? interactBase;
}
