using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Client.Base;

/// <summary>Names the renderers that the interface may hide.</summary>
public partial class AllMRsTest : Component {
    [Stored] public List<MeshRenderer> allMRs = [];
}
