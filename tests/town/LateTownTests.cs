/*
 * Plays the game against a server process that is killed before the start and comes back later,
 * and checks that she then gets the question whether she agrees, her account, the invitation and
 * the chat. The order is what is tested: kill, start, act without the town, start the server
 * again, wait for the agreement to be requested. Do runs Lua in the game, and Page reads which
 * page of the menu is open.
 */
using Client.Game;
using Client.Scripts;
using Client.Sdk;
using Engine;
using Engine.Scenes;
using Engine.UI;
using Zk.Privacy;

namespace Client.Tests;

/// <summary>Whoever begins while her town is away has all that others have once it answers.</summary>
public sealed class LateTownTests : IDisposable {
    /// <summary>
    /// xUnit makes a new object for each case, so each one kills a server of its own.
    /// </summary>
    readonly GateProcess server = new("fisher 0 0 0 0 0");

    public void Dispose() => server.Dispose();

    /// <summary>
    /// A Lua local ends with its chunk, so menu is declared anew before each snippet.
    /// </summary>
    static object?[]? Do(string what) => LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString("local menu = require('bay.menu') " + what);
    static object? Page => Do("return menu.page")![0];

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void She_is_asked_on_the_title_and_has_an_account(bool isAshore) {
        server.Kill();
        using var run = new Run();
        run.Start();
        // Without the town there is nothing to agree to yet.
        Assert.False(AccountDesk.IsOpen);
        if (isAshore) Do("menu.onStart() require('bay.bag').add('Coin', 34)");
        server.StartAgain();
        Assert.True(App.RunUntil(static () => ZkSDKRegionAgreement.HaveRequestedAgreement));
        App.RunFrames(10);
        if (isAshore) {
            Assert.True(App.RunUntil(static () => Do("return require('bay.bag').count('Letter#D8E8FF') == 1") is [true]), "she has no invitation");
            // 34 + 5 = 39: what she gathered before the town answered is kept and added to.
            Assert.Equal("39", $"{Do("return require('bay.bag').count('Coin')")![0]}");         // and what newcomers arrive with
            // Ashore she isn't interrupted; the question waits until the restart has brought her
            // back to the title.
            Assert.Null(Page);
            GameMain.Instance!.RestartGame(false);
        }
        Assert.True(App.RunUntil(static () => GameMain.Instance is { IsShown: true } && Page is "sheet"), "nobody asks whether she agrees");
        AccountDesk.Agree();
        Assert.True(App.RunUntil(static () => Page is "title" or "notice"));
        var title = Scene.FindObject("UI_Sys_LoginPanel", includeInactive: true)!;
        Assert.Contains(title.GetAllBelow<Label>(includeInactive: true), static label => label.Text == "Account");
        // The pattern looks at the first result alone, however many isIn gives.
        Assert.True(App.RunUntil(static () => Do("return require('talk').isIn()") is [true, ..]), "nobody hears her in the chat");
        run.End();
    }

    /// <summary>The town answers while she chooses who comes ashore. The notice that is open when she goes ashore doesn't lie over the game.</summary>
    [Fact]
    public void She_leaves_the_raft_and_the_notices_behind() {
        server.Kill();
        using var run = new Run();
        run.Start();
        // Raises the click on the button itself, so it doesn't matter where it lies on the screen.
        Scene.FindAll<Label>().Find(static label => label.Text == "Who comes ashore")!.SceneObject.GetAbove<Button>()!.Clicked.Raise();
        Assert.True(App.RunUntil(static () => Page is "sheet"), "the raft is never shown");
        server.StartAgain();
        Assert.True(App.RunUntil(static () => ZkSDKRegionAgreement.HaveRequestedAgreement));
        App.RunFrames(10);
        // She leaves the raft with the question still open and agrees only afterwards.
        Do("menu.leave()");
        AccountDesk.Agree();
        Assert.True(App.RunUntil(static () => Page is "notice"), "there is no notice");
        Do("menu.onStart()");
        App.RunFrames(2);
        // These are the buttons of a notice: neither may be left over the game.
        Assert.DoesNotContain(Scene.FindAll<Label>(), static label => label.Text is "Read on" or "Close");
        run.End();
    }
}
