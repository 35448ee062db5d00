using Client.Scripts;
using RariDivorAvivad.Battle;
using SceneEditor.Scene;
using TqSceneSpace;

namespace Client.Navigation;

/// <summary>What scripts see of the ways through the world.</summary>
[Export(typeof(TqSpace), typeof(TqSpace.CornerType), typeof(SceneGrid), typeof(IntVector2))]
[Export(typeof(PF_AStar), typeof(GridData))]
[Export(typeof(PF_AStar.GridDynamicData), typeof(PF_AStar.GridReplacer), typeof(PF_AStar.GridReplacer.ReplacerData), typeof(ReachableArea), typeof(AStarNode), typeof(Point))]
[Export(typeof(ModelAstarHelper), typeof(SceneAirWallEfffectController), typeof(PF_NavMesh), typeof(PF_NavMeshSurface))]
[Export(typeof(SelectorHelper), typeof(Cell), typeof(SelectorType), typeof(AnchorType))]
[Export(typeof(Direction), Name = "BattleDirection")]
static partial class Exports;
