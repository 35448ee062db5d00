using Engine;
using Engine.Assets;
using Engine.Scenes;

namespace Vexmoor.CustomScene.Runtime;

/// <summary>Notes which piece of a world an object was made from.</summary>
public partial class SubsceneComponent : Component {
    [Stored] public string? Subscene;
    [Stored] public TextAsset[]? SubsceneAssets;
}
