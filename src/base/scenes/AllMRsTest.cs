using Engine;
using Engine.Graphics;
using Engine.Scenes;

/// <summary>Names the renderers that the interface may hide.</summary>
public partial class AllMRsTest : Component {
    [Stored] public List<MeshRenderer> allMRs = [];
}
