using Client.Scripts;

namespace Client.Hud;

/// <summary>What scripts see of what hovers over the world.</summary>
[Export(typeof(HUD_Helper), Without = "GetRoleHUDComp HUDLateUpdate HUDPostLateUpdate")]
[Export(typeof(ERoleType), typeof(ECampRelation), typeof(EMonsterBattleStatus), typeof(ESpriteName))]
[Export(typeof(LC_HUDDisplayMgrProxy), Without = "Load UnLoad")]
[Export(typeof(HUDUber.MeshUIUtils), Name = "HUDUberMeshUIUtils", Without = "MeshUIManagerInst")]
static partial class Exports;
