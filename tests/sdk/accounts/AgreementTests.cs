/*
 * Holds back an automatic sign-in until the agreement panel has answered, then signs in again to
 * see that it does not ask twice. The test plays the panel: it notes each call it gets and answers
 * only when told to.
 */
using Engine;
using Zk;
using Zk.Privacy;

namespace Client.Tests.Sdk;

/// <summary>What players agree to before they come in.</summary>
public sealed class AgreementTests() : AccountsTest(hasAgreed: false) {
    sealed class Panel() : SDKModule("RegionAgreement") {
        public List<string> Called { get; } = [];
        public override void Call(string function, string parameters) => Called.Add(function);
        public void Agree() => Answer("Agree", """{ "agreement_id": 1 }""");
    }

    [Fact]
    public void The_sign_in_waits_until_the_player_has_agreed() {
        var panel = new Panel();
        DesktopSDKBridge.Add(panel);                    // before the answer can come
        ZkSDKLogin.AutoLogin();
        Assert.True(App.RunUntil(() => panel.Called.Count > 0));
        // Waiting on gives a result that came too early the time to show itself.
        Idle();
        Assert.Empty(Results);
        panel.Agree();
        Assert.Equal(ResultCode.SUCCESS, Result().code);
        Assert.Equal("closeAgreement", panel.Called[^1]);
        Assert.True(ZkSDKRegionAgreement.IsAgreedAgreement());
        int before = panel.Called.Count;
        ZkSDKLogin.AutoLogin();
        Assert.Equal(ResultCode.SUCCESS, Result().code);
        Assert.Equal(before, panel.Called.Count);
    }
}
