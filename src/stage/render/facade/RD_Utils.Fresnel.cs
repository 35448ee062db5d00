/*
 * Looks up rim parameters by number in a shared map that starts empty and is replaced whole when
 * the asset arrives.
 */
using Vexmoor.Base;

namespace Client.Stage;

// The bright rims of figures.
public static partial class RD_Utils {
    static Dictionary<int, FresnelParamGroup>? m_kRenderFresnelMap = [];

    public static FresnelParamGroup? GetFresnelParamGroup(int iId) => m_kRenderFresnelMap?.GetValueOrDefault(iId);

    public static Dictionary<int, FresnelParamGroup>? GetFresnelParamGroupMap() => m_kRenderFresnelMap;

    /// <summary>
    /// With another asset type the old map stays.
    /// </summary>
    static void LoadFresnel() =>
        CoreSetting.m_kResourceLoader?.LoadUObjectAsync("fresneldata.asset", static asset => { if (asset is RD_RenderFresnelPoolAsset pool) m_kRenderFresnelMap = pool.BuildMap(); });
}
