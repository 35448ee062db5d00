/*
 * Keeps the table of rims that RD_Fresnel looks up by number. Init starts the load, and its
 * callback swaps the table; until then the former one, empty at first, still answers.
 */
using Vexmoor.Base;

namespace Client.Stage;

// The bright rims of figures.
public static partial class RD_Utils {
    /// <summary>
    /// Null after BuildMap has refused the asset; lookups then give none.
    /// </summary>
    static Dictionary<int, FresnelParamGroup>? m_kRenderFresnelMap = [];
    static long fresnelLoad;

    public static FresnelParamGroup? GetFresnelParamGroup(int iId) => m_kRenderFresnelMap?.GetValueOrDefault(iId);

    public static Dictionary<int, FresnelParamGroup>? GetFresnelParamGroupMap() => m_kRenderFresnelMap;

    static void LoadFresnel() {
        if (CoreSetting.m_kResourceLoader is not { } loader) return;
        long before = fresnelLoad;
        fresnelLoad = loader.LoadUObjectAsync("fresneldata.asset", static asset => {
            if (asset is RD_RenderFresnelPoolAsset pool) m_kRenderFresnelMap = pool.BuildMap();
        });
        // 0 means that nothing was loaded before.
        if (before > 0) loader.UnLoadUObjectByID(before);
    }
}
