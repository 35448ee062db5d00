using Client.Base;
using Client.Scripts;

namespace Client.Sdk;

/// <summary>What the platform's services do at the start and at the end.</summary>
public static class SdkStart {
    public static void Join(AreaSteps steps) {
        LanguageMain.Changed = QorvSDKUtil.UpdateLanguage;
        steps.Add("QorvSDKUtil.Uninit", QorvSDKUtil.Uninit);
    }
}
