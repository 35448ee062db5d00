using Client.Base;
using Client.Scripts;

namespace Client.Chat;

/// <summary>What the chat does at the start, in each frame and at the end.</summary>
public static class ChatStart {
    public static void Join(AreaSteps steps) {
        ScriptTypes.Add(Exports.Types);
        steps.Add("VoiceCallAdapter.OnUpdateLogic", VoiceCallAdapter.Instance.OnUpdateLogic);
        steps.Add("NW_ChatNetworkManager.UpdateLogic", static () => { if (NW_ChatNetworkManager.Running is { } chat) chat.UpdateLogic(); });
        steps.Add("NW_ChatNetworkManager.Uninit", End);
        steps.AtSceneEnd(static () => { if (NW_ChatNetworkManager.Running is { IsLeft: true }) End(); });
        steps.AtRestart(End);                           // else the next scripts would talk as whoever played before
    }

    static void End() { if (NW_ChatNetworkManager.Running is { } chat) chat.UnInit(); }
}
