using Client.Stage;
using Engine;
using Engine.Graphics;

namespace Client.Tools;

/// <summary>Finds out whether the picture has a place for the shapes of developers.</summary>
public static class DebugShapeDrawerChecker {
    static string told = "";

    public static bool IsURPFeatureEnabled() {
        if (!UT_DebugShapeDrawer.m_kCamera.Alive()) return Tell("【MainCamera】未找到，请确保 LC_WorldManager.Instance.m_kMainCamera 正确赋值", false);
        if (RenderPipeline.Current.Paths.ElementAtOrDefault(UT_DebugShapeDrawer.m_kCamera.Path) is not { } path)
            return Tell("主相机未启用 URP 管线或缺少 Corvalith", false);
        return path.Features.Any(static feature => feature is URP_DebugShapeDrawer { Active: true })
            ? Tell("已启用 URP_DebugShapeDrawer Feature", true) : Tell("主相机渲染器未启用 URP_DebugShapeDrawer Feature", false);
    }

    /// <summary>Every shape asks, so only a new answer is logged.</summary>
    static bool Tell(string text, bool isFine) {
        if (text == told) return isFine;
        told = text;
        if (isFine) Log.Info(text); else Log.Error(text);
        return isFine;
    }
}
