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
    readonly GateProcess server = new("fisher 0 0 0 0 0");

    public void Dispose() => server.Dispose();

    static object?[]? Do(string what) => LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString("local menu = require('bay.menu') " + what);
    static object? Page => Do("return menu.page")![0];

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void She_is_asked_on_the_title_and_has_an_account(bool isAshore) {
        server.Kill();
        using var run = new Run();
        run.Start();
        Assert.False(AccountDesk.IsOpen);
        if (isAshore) Do("menu.onStart() require('bay.bag').add('Coin', 34)");
        server.StartAgain();
        Assert.True(App.RunUntil(static () => ZkSDKRegionAgreement.HaveRequestedAgreement));
        App.RunFrames(10);
        if (isAshore) {
            Assert.True(App.RunUntil(static () => Do("return require('bay.bag').count('Letter#D8E8FF') == 1") is [true]), "she has no invitation");
            Assert.Equal("39", $"{Do("return require('bay.bag').count('Coin')")![0]}");         // and what newcomers arrive with
            Assert.Null(Page);
            GameMain.Instance!.RestartGame(false);
        }
        Assert.True(App.RunUntil(static () => GameMain.Instance is { IsShown: true } && Page is "sheet"), "nobody asks whether she agrees");
        AccountDesk.Agree();
        Assert.True(App.RunUntil(static () => Page is "title" or "notice"));
        var title = Scene.FindObject("UI_Sys_LoginPanel", includeInactive: true)!;
        Assert.Contains(title.GetAllBelow<Label>(includeInactive: true), static label => label.Text == "Account");
        Assert.True(App.RunUntil(static () => Do("return require('talk').isIn()") is [true, ..]), "nobody hears her in the chat");
        run.End();
    }
}
