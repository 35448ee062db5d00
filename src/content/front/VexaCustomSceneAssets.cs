using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Vexmoor;

/// <summary>Keeps meshes and textures with a scene that uses them only through its data.</summary>
public partial class VexaCustomSceneAssets : Component {
    [Stored] public Mesh[]? meshes;
    [Stored] public Texture[]? textures;
}
