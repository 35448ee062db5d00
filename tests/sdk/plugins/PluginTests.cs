using Engine.Tests;
using Zk;
using Zk.UI;

namespace Client.Tests.Sdk;

/// <summary>Pages that may or may not come with a build.</summary>
public sealed class PluginTests : EngineTest {
    public sealed class Pages : IPlugin {
        public static int Made;
        public void OnInitialize() => Made++;
        public void Unload() { }
        public bool CheckNeedRealNameCheck(string data) => data == "yes";
        public string Echo(string data) => data;
        public int Count(string data) => throw new InvalidOperationException(data);
    }

    sealed class Proxy(string name) : UIPluginProxy<IPlugin> {
        public override PluginInfo Info => new(name, "Client.Tests.Sdk", "pages", "Sdk.Tests");
    }

    [Fact]
    public void What_is_missing_answers_nothing_and_fails_nobody() {
        var bridge = UIBridgeImpl.GetInstance();
        UIBridgeImpl.RegisterModuleName("OverSeaAccountManager", new Proxy("PluginTests+Pages"));
        UIBridgeImpl.RegisterModuleName("Missing", new Proxy("Nobody"));
        Assert.Equal(("hello", "", 0, 0, ""), (
            bridge.CallString("OverSeaAccountManager", "Echo", "hello"), bridge.CallString("OverSeaAccountManager", "Fly", ""),
            bridge.CallInt("OverSeaAccountManager", "Count", "no"), bridge.CallInt("Missing", "Count", ""),
            bridge.CallString("Unknown", "Echo", "hello")));
        Assert.False(AllAccountManager.CheckNeedRealNameCheck("yes"));
        AllAccountManager.SetEnvType(EnvType.OverSea);
        try {
            Assert.True(AllAccountManager.CheckNeedRealNameCheck("yes"));
            Assert.False(AllAccountManager.IsNeedShowRealNameCheckView("yes"));
            Assert.Equal(1, Pages.Made);
        } finally {
            AllAccountManager.SetEnvType(EnvType.Default);
        }
    }
}
