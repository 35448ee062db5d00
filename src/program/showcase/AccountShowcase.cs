using Client.Net;
using Client.Scripts;
using Client.Sdk;
using Engine;
using Zk;

namespace Client.Showcase;

/// <summary>Scripts at the platform's services. They sign in at web services of a practice gate, and "Ask" a module of the platform that thinks for a while.</summary>
public sealed class AccountShowcase : SceneScripts {
    PracticeGate? gate;

    protected override void Prepare(LuaTable globals) {
        if (gate == null && (gate = PracticeGate.Open()) != null) {
            PracticeOrigins.Use(gate.Services, PracticeOrigins.GateKey);
            AccountDesk.Start();
        }
        DesktopSDKBridge.Add(new HarbourOffice());
        var desk = new Desk();
        ZkSDKProxy.RegisterCallback(HarbourOffice.Function, desk);
        globals.Set("HasServices", gate != null);
        globals.Set<Action<Action<string>>>("Ask", answer => {
            desk.Answer = answer;
            ZkSDKProxy.Call(HarbourOffice.Name, HarbourOffice.Function, Time.Frame.ToString());
        });
    }

    protected override void OnDestroyed() {
        base.OnDestroyed();
        QorvSDKUtil.Instance.Uninit();
        gate?.Dispose();
    }

    /// <summary>A module as a game would add one: it is asked by name and answers when it is done.</summary>
    sealed class HarbourOffice() : SDKModule(Name) {
        public const string Name = "HarbourOffice", Function = "stamp";

        public override void Call(string function, string parameters) => Task.Run(async () => {
            await Task.Delay(300);
            Answer(function, $"{parameters} {Environment.CurrentManagedThreadId}");
        });
    }

    /// <summary>Takes the answers, which come on the main thread.</summary>
    sealed class Desk : ISDKCallback {
        public Action<string>? Answer;

        public void OnSDKCallback(string moduleName, string functionName, ZkSDKBaseRet result) {
            string[] told = (result.data ?? "").Split(' ');
            Answer?.Invoke($"thread {told[^1]} to {(MainThread.IsCurrent ? "main" : "another")}");
        }
    }
}
