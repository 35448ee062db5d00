using Client.Scripts;
using Client.Sdk;
using Engine;
using Engine.Assets;
using Zk;

namespace Client.Showcase;

/// <summary>
/// Scripts at the platform's services.
/// They sign in at web services of a practice gate, and "Ask" a module of the platform that thinks for a while.
/// </summary>
public sealed partial class AccountShowcase : SceneScripts {
    // What players have on phones, by the names that scripts call.
    static readonly (string, Action)[] phone = [
        ("PhoneNumber", OneKeyLogin.DoLogin),
        ("ReadCode", BarCodeLogin.DoAuth),
        ("Share", static () => ZkSDKShare.ShareText(ShareType.Line, "The lanterns are lit", null)),
        ("AllowNotices", ZkSDKNotification.RegisterNotification)
    ];

    /// <summary>What stands in for the modules of a phone; see <see cref="StandIn"/>.</summary>
    [Stored] public TextAsset? Phone;

    PracticeGate? gate;

    protected override void Prepare(LuaTable globals) {
        gate ??= PracticeGate.Open();
        if (gate?.Serve() == true) AccountDesk.Start();
        DesktopSDKBridge.Add(new HarbourOffice());
        StandIn.AddAll(Phone!.Text);
        foreach (var (name, act) in phone) globals.Set(name, act);
        var desk = new Desk();
        ZkSDKProxy.RegisterCallback(HarbourOffice.Function, desk);
        globals.Set("HasServices", gate != null);
        globals.Set<Action<Action<string>>>("Hear", told => {
            hear = told;
            if (hears) return;
            hears = true;
            BarCodeLogin.BarCodeLoginResultEvent += HearCode;
            ZkSDKShare.ShareRetEvent += HearShare;
            ZkSDKNotification.RegisterNotificationRetEvent += HearNotices;
        });
        globals.Set<Action<Action<string>>>("Ask", answer => {
            desk.Answer = answer;
            ZkSDKProxy.Call(HarbourOffice.Name, HarbourOffice.Function, Time.Frame.ToString());
        });
    }

    Action<string>? hear;
    bool hears;

    void HearCode(ZkSDKBaseRet result) => hear.Tell(result.IsSuccess() ? "the other device is in" : "no other device");
    void HearShare(ZkSDKBaseRet result) => hear.Tell(result.IsSuccess() ? "shared" : "not shared");
    void HearNotices(ZkSDKBaseRet result) => hear.Tell("notices may come");

    protected override void OnDestroyed() {
        base.OnDestroyed();
        BarCodeLogin.BarCodeLoginResultEvent -= HearCode;
        ZkSDKShare.ShareRetEvent -= HearShare;
        ZkSDKNotification.RegisterNotificationRetEvent -= HearNotices;
        gate?.Dispose();
    }

    /// <summary>A module as a game would add one: it is asked by name and answers when it is done.</summary>
    sealed class HarbourOffice() : SDKModule(Name) {
        public const string Name = "HarbourOffice", Function = "stamp";

        public override void Call(string function, string parameters) => Task.Run(async () => {
            await Task.Delay(300);
            Answer(function, parameters);
        });
    }

    /// <summary>Takes the answers, which come on the main thread.</summary>
    sealed class Desk : ISDKCallback {
        public Action<string>? Answer;

        public void OnSDKCallback(string moduleName, string functionName, ZkSDKBaseRet result) {
            Answer.Tell(MainThread.IsCurrent ? $"at frame {result.data}" : "on a wrong thread");
        }
    }
}
