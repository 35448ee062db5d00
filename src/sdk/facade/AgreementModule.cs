using Zk;
using Zk.Privacy;

namespace Client.Sdk;

/// <summary>Shows what a region asks players to agree to, as a panel of the game.</summary>
sealed class AgreementModule() : SDKModule("RegionAgreement") {
    Dictionary<string, string?> shown = [];

    public override void Call(string function, string parameters) {
        switch (function) {
            case "showAgreement":
                shown = SdkJson.ReadTexts(SdkJson.ReadTexts(parameters)["data"] ?? "");
                if (!AccountDesk.Show("agreement", shown.GetValueOrDefault("text"))) ZkSDKRegionAgreement.CheckContinueLogin(false, "nobody asks the player");
                break;
            case "closeAgreement": AccountDesk.Show("agreed"); break;
            case "showToast": AccountDesk.Show("message", SdkJson.ReadTexts(parameters)["msg"]); break;
            default: base.Call(function, parameters); break;
        }
    }

    /// <summary>Says which agreement it was, and for which region.</summary>
    public void Agree() => Answer("Agree", SdkJson.Write(new {
        agreement_id = shown.GetValueOrDefault("agreement_id"), region = shown.GetValueOrDefault("region")
    }));
}
