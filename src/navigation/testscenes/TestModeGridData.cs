using Engine;
using Engine.Scenes;

namespace Client.Navigation;

/// <summary>Reads the surface of a ladder, to see whether such files can be read.</summary>
public sealed partial class TestModeGridData : Component {
    /// <summary>The number of the file, or -1 when it can't be read.</summary>
    [Stored] public int model_gridId;
    public PF_AStar.GridReplacer? model_rep;

    protected override void OnStart() => model_gridId = ModelAstarHelper.LoadDataFromFile("mgd_siege_ladder.bytes");
}
