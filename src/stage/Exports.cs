using Client.Base;
using Client.Scripts;
using Game.Collider;
using Game.Pendant;
using Vexmoor.DOTSAnimation;
using ZkQS;
using ZkQS.Render;

namespace Client.Stage;

/// <summary>What scripts see of the world.</summary>
[Export(typeof(LC_WorldManager), typeof(UT_Layer), typeof(UT_DebugDraw), typeof(WS_WorldStreamProxy))]
[Export(typeof(RD_Utils), typeof(UnitInfo), typeof(FresnelParamGroup), typeof(FresnelParam), typeof(TowardSimCache))]
[Export(typeof(URP_RenderFeatureControl), typeof(ScriptableRendererExtension), typeof(InsideGlowOutlineRenderFeature), typeof(UICaptureBlur), typeof(RD_ExtraRenderObject), typeof(DropObjRender), typeof(ExtraRender2DManager), typeof(TestUpdate), typeof(GpuRenderConfig), typeof(CharacterCopyRender))]
[Export(typeof(InsideGlowOutlineRenderFeature.Settings), Name = "InsideGlowSettings")]
[Export(typeof(RenderInstanceData))]
[Export(typeof(QS_QualitySystem), typeof(QS_ModuleBase), typeof(QS_RenderLevel), typeof(QS_RenderLevel_PostEffect), typeof(QS_RenderLevel_RT), typeof(QS_Stability), typeof(QS_ProfilerRecord))]
[Export(typeof(RecorderGroup), typeof(Recorder), typeof(RecordResult))]
[Export(typeof(CP_ColliderBase), typeof(CP_ObjectCollider), typeof(SceneStaticModelManager), typeof(SceneStaticModelManager.enum_EnableFlag), typeof(LC_CamOcclusionManager), typeof(SC_SimpleMotion), typeof(SC_SimpleMotion.MontionEvent), typeof(SceneModelBinding))]
[Export(typeof(HideOcclusionModel))]
[Export(typeof(SC_SceneParticleSystemController), typeof(SC_CameraParticleSystemController), typeof(SC_AnimationEventComponent), typeof(LC_Parabola), typeof(PS_Physics))]
[Export(typeof(RD_VisibleBase))]
[Export(typeof(RD_Visible_Animator), typeof(RD_AnimationLayer), typeof(RD_AnimationStateAdditionalData), typeof(RD_Animation_Event_AttachGFX), typeof(RD_Animation_Event_AttachAudio),
    typeof(RD_AnimationData_1DCurve), typeof(RD_GfxAttachedConfig), typeof(MultiStepSpeedData), typeof(DOTSAnimator), typeof(RD_Visible_UniversalAnimator),
    typeof(RD_Renderer), typeof(RD_GhostCom), typeof(RD_PendantFlyCutter), typeof(RD_AnimationClipPool), typeof(RD_Animation_Utils))]
[Export(typeof(RD_VisibleBase.LODLevels), typeof(RoleModelPartType), typeof(Visible_Toward_Enum), typeof(FresnelFunctionType))]
[Export(typeof(PendantFollowDriver), typeof(SkillIndicatorCom), typeof(SkillIndicatorCom.GfxRole), typeof(RD_Gfx), typeof(RD_Gfx.GfxState), typeof(RD_GfxManager), typeof(RD_GFXRegisterData), typeof(RD_GfxLodManager))]
[Export(typeof(RD_GfxLayerBase), typeof(GfxCasterTag), typeof(GfxImportance), typeof(RD_LineRendererExtensions), typeof(RD_BallisticLine))]
[Export(typeof(LC_TerritoryCellCollider), typeof(LC_TerritoryBuildingCollider))]
[Export(typeof(UT_ShapeManager), typeof(IShape), typeof(AutoSmoothPosition), typeof(RD_ShaderManager))]
[Export(typeof(SC_MultiLightmap))]
[Export(typeof(LC_CreateOrSelectRoleManager))]
[Export(typeof(RD_RenderEffectController), typeof(RD_RenderEffectController.GlobalShaderKeyWords), typeof(RD_PostProcessArea), typeof(PostProcessAreaData), typeof(RD_FakerPointLight), typeof(ClusterLamps))]
[Export(typeof(RD_RainFlashController), typeof(RD_SnowController), typeof(RD_SceneEffectConfig), typeof(RD_MapDissolve), typeof(RD_LightDepthManager), typeof(RD_VisibleLight), typeof(RD_LightBakeTools), typeof(RD_GrassInstantiator))]
static partial class Exports;
