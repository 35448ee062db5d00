using Client.Scripts;

namespace Client.Stage;

// Cutscenes, and who takes part in them.
[Export(typeof(TL_Manager), typeof(TL_Manager.PlayStatus), typeof(TL_Manager.ErrorCode), typeof(TL_Manager.PlayInfo), typeof(TL_EventToLua), typeof(TL_Utility), typeof(TL_SceneDynamicModelChange),
    typeof(TL_SceneDynamicModelChange.DynamicSlotBinding), typeof(TL_SceneDynamicModelChange.GfxSlotBinding))]
static partial class Exports;
