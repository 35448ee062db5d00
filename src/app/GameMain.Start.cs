using Client.Scripts;
using Engine;

// Starting the game, and what the player sees when that fails.
public sealed partial class GameMain {
    string? m_kStartError;

    /// <summary>Starts the managers and the scripts; the scripts alone when everything else runs.</summary>
    void StartGame() {
        m_kStartError = null;
        try {
            if (m_kTq5StartUpProcess.IsReady) m_kTq5StartUpProcess.RestartGame(m_bIsDeepClear);
            else m_kTq5StartUpProcess.InitManager(m_bRecordAssetLoad, m_bTestScence, m_bGameManager);
        } catch (Exception e) {
            Log.Exception(e);
            m_kStartError = (e is LuaException ? "A script of the game has an error:\n" : "The game can't start:\n") + string.Join('\n', e.Message.Split('\n', StringSplitOptions.TrimEntries | StringSplitOptions.RemoveEmptyEntries));
        }
    }

    protected override void OnGui() {
        if (m_kStartError == null) return;
        int pressed = StartDialog.Draw(App.Options.Product, m_kStartError, "Try again", "Close game");
        if (pressed == 1) RestartGame(false);
        else if (pressed == 2) App.Quit();
    }
}
