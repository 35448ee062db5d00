using Client.Base;
using Client.Scripts;
using ZkQS;
using ZkQS.Render;

namespace Client.Stage;

/// <summary>What scripts see of the world.</summary>
[Export(typeof(LC_WorldManager), typeof(UT_Layer), typeof(UT_DebugDraw))]
[Export(typeof(RD_Utils), Without = "SetRDMappingName TickAnimators PostTickAnimators LateUpdate")]
[Export(typeof(URP_RenderFeatureControl), typeof(RD_VisibleBase))]
[Export(typeof(QS_QualitySystem), typeof(QS_ModuleBase), typeof(QS_RenderLevel), typeof(QS_RenderLevel_PostEffect), typeof(QS_RenderLevel_RT), typeof(QS_Stability), typeof(QS_ProfilerRecord))]
[Export(typeof(RecorderGroup), typeof(Recorder), typeof(RecordResult))]
[Export(typeof(UT_ShapeManager), typeof(AutoSmoothPosition), typeof(RD_ShaderManager))]
static partial class Exports;
