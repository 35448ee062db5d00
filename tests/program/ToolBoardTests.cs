/*
 * Opens the log and the board of commands, presses a command, restarts the scripts and presses it
 * again, to show that the board still reaches the new scripts. Afterwards rain is switched by a
 * command and followed in the scene. Answers does the pressing and can be called only while the
 * game has a script environment.
 */
using Client.Game;
using Client.Scripts;
using Client.Stage;
using Client.Tools;
using Client.UI;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.Tests;

public sealed class ToolBoardTests : IDisposable {
    readonly Run run = new();

    public void Dispose() => run.Dispose();

    [Fact]
    public void The_commands_answer_again_after_a_restart_of_the_scripts() {
        run.Start();
        GMCallback.ShowLogPanel();
        Assert.True(App.RunUntil(static () => Scene.Find<DynamicScrollList>()?.m_ScrollView is { Position.Y: 0 }), "the log opens at its first line");
        Answers();
        GameMain.Instance!.RestartGame(false);
        // Some frames pass first, since IsShown could still be true from before the restart.
        App.RunFrames(5);
        Assert.True(App.RunUntil(static () => GameMain.Instance is { IsShown: true }));
        Answers();
        Assert.True(ConsolePanel.IsOpen());             // it was open, and stays so
        foreach (bool rains in (bool[])[true, false, true]) {
            LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString($"require('tools.commands').run('SetRainy', {(rains ? "true" : "false")})");
            // Both the switch and the strength must follow: for false, EnableRain is off and the
            // intensity at most 0.5.
            Assert.True(App.RunUntil(() => Scene.Find<RD_RainFlashController>() is { } rain
                && rain.EnableRain == rains && rain.rainMaskIntensity > 0.5f == rains));
        }
        Assert.Empty(run.Errors);
    }

    static void Answers() {
        bool isAnswered = false;
        // Listens before the click, and no frame runs between click and check, so the answer must
        // be logged within Raise itself.
        Log.Written += (text, _, _) => isAnswered |= text.Contains("She has ", StringComparison.Ordinal);
        LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString("require('bay.tools').switch()");
        Assert.True(App.RunUntil(static () => GMPanel.Instance.m_Go is { ActiveInTree: true } && Find("Test server") != null && Find("Call") != null));
        Find("What she has")!.Clicked.Raise();
        Assert.True(isAnswered);
    }

    /// <summary>
    /// Null when no label has exactly this text or no button is found above it.
    /// </summary>
    static Button? Find(string command) => Scene.FindAll<Label>().Find(label => label.Text == command)?.SceneObject.GetAbove<Button>();
}
