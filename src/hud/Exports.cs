using Client.Scripts;

namespace Client.Hud;

/// <summary>What scripts see of what hovers over the world.</summary>
[Export(typeof(HUD_Helper), Without = "GetRoleHUDComp HUDLateUpdate HUDPostLateUpdate")]
[Export(typeof(ERoleType), typeof(ECampRelation), typeof(EMonsterBattleStatus), typeof(ESpriteName))]
[Export(typeof(MapObjMgr), typeof(MapView), typeof(MapObjectPool), typeof(MapObjType), typeof(MapViewType), typeof(MapFollowType),
    typeof(MapFlipType), typeof(MapFilterMode), typeof(LC_MiniMapHelper))]
[Export(typeof(CP_UIMiniMapRawMesh), typeof(CP_UIDynamicGridMaskController), typeof(CP_UIMiniMapPoisonMaskController),
    typeof(CP_UIMapScroll), typeof(CP_UIMapBuildingInfo), typeof(MM_MiniMapInfo))]
[Export(typeof(HUDConfigScriptObject))]
[Export(typeof(LC_HUDDisplayMgrProxy), Without = "Load UnLoad")]
[Export(typeof(HUDUber.MeshUIUtils), Name = "HUDUberMeshUIUtils", Without = "MeshUIManagerInst")]
static partial class Exports;
