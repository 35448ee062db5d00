using Client.Scripts;

namespace Client.Hud;

/// <summary>What scripts see of what hovers over the world.</summary>
[Export(typeof(HUD_Helper), typeof(RoleHUDComponent))]
[Export(typeof(ERoleType), typeof(ECampRelation), typeof(EMonsterBattleStatus), typeof(ESpriteName))]
[Export(typeof(MapObjMgr), typeof(MapView), typeof(MapViewConfig), typeof(MapObjData), typeof(MapObjectPool), typeof(MapObjType), typeof(MapViewType), typeof(MapFollowType),
    typeof(MapFlipType), typeof(MapFilterMode), typeof(LC_MiniMapHelper))]
[Export(typeof(CP_UIMiniMapRawMesh), typeof(CP_UIDynamicGridMaskController), typeof(CP_UIMiniMapPoisonMaskController),
    typeof(CP_UIMapScroll), typeof(CP_UIMapBuildingInfo), typeof(MM_MiniMapInfo), typeof(MiniMapCameraData))]
[Export(typeof(HUDConfigScriptObject))]
[Export(typeof(LC_HUDDisplayMgrProxy), typeof(HUD_IResHandle))]
[Export(typeof(HUDUber.MeshUIUtils), Name = "HUDUberMeshUIUtils")]
[Export(typeof(HUDUber.Hud3DDistanceConfig))]
static partial class Exports;
