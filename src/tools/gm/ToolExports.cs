using Client.Scripts;
using MemoryAnalyzer;

namespace Client.Tools;

/// <summary>What scripts see only where <see cref="ToolAccess"/> allows it: a game in the hands of players doesn't have these classes.</summary>
[Export(typeof(GMCallback), typeof(GMManager), typeof(UIPrefab), typeof(GMPanel), typeof(ConsolePanel), typeof(GMProfilerPanel), typeof(GMFxTestPanel), typeof(GM_ResourceStatPanel))]
[Export(typeof(GMSeniorButton.ItemData), Name = "GMSBItemData")]
[Export(typeof(UT_DebugShapeDrawer), typeof(GMDebugShape), typeof(UT_MemoryAnalyzer), typeof(TypeMemorySummary), typeof(InstanceMemoryInfo), typeof(UT_ConnectGm), typeof(UT_GitHelper), typeof(CP_SceneProfilerTools), typeof(GamePlayerEditorLauncher), typeof(TestUpdateAnchorPos), typeof(TestPrefabPool))]
[Export(typeof(WorldStreamTest))]
static partial class ToolExports;
