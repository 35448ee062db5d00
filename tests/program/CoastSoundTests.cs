/*
 * Follows the banks of sound from the town to the mill and through a restart of the game. Plays
 * counts a bank only while somebody holds it, and Now lists all banks with state and count as the
 * message of a wait that fails.
 */
using Client.Audio;
using Client.Game;
using Client.Scripts;
using Client.UI;
using Engine;
using Engine.Sounds;

namespace Client.Tests;

/// <summary>Each place of the coast is heard, and its sounds go when she has gone.</summary>
public sealed class CoastSoundTests : IDisposable {
    readonly Run run = new();

    public void Dispose() => run.Dispose();

    [Fact]
    public void Banks_come_and_go_with_the_places() {
        run.Start();
        Assert.True(App.RunUntil(static () => Plays("Town.bnk") && Plays("Coast.bnk") && Plays("Play_Amb.bnk")), Now);
        LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString("require('bay.coast').travel 'mill'");
        Assert.True(App.RunUntil(static () => Plays("Mill.bnk") && !Plays("Town.bnk")), Now);
        float near = AudioManager.GetRTPCValue("Near_Sea");
        // Sixty steps of a quarter second make 15 seconds, in which a bank that nobody holds must
        // also leave the list.
        App.RunFrames(60, 0.25f);
        Assert.DoesNotContain(AD_WwiseManager.Instance.GetAllBankInfos(), static bank => bank.Name == "Town.bnk");
        Assert.InRange(near, 0, 0.3f);                  // the sea is far
        Assert.True(AD_WwisePlayer.globalPlayer.Alive());
        Assert.Equal("Hero", AD_WwisePlayer.globalPlayer!.Name);

        LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString("require('bay.bag').open()");
        Assert.True(App.RunUntil(static () => MUIBlockMgr.Instance.RectOn), "a window covers the world");
        GameMain.Instance!.RestartGame(false);          // in the middle of the tune
        // Either place will do, as the test only needs the game to be back.
        Assert.True(App.RunUntil(static () => Plays("Town.bnk") || Plays("Mill.bnk")), Now);
        App.RunFrames(60);
        // A count of 2 would mean that the user from before the restart was never let go.
        Assert.Single(AD_WwiseManager.Instance.GetAllBankInfos(), static bank => bank is { Name: "Coast.bnk", RefCount: 1 });
        Assert.Equal((false, 1), (MUIBlockMgr.Instance.RectOn, MUIBlockMgr.Instance.BlockCheckTransforms.Count));          // that window is forgotten
        run.End();
        Assert.False(Sound.IsOpen);
    }

    static string Now => string.Join(", ", AD_WwiseManager.Instance.GetAllBankInfos().Select(static bank => $"{bank.Name} {bank.State} {bank.RefCount}"));

    static bool Plays(string name) => AD_WwiseManager.Instance.GetAllBankInfos().Exists(bank => bank.Name == name && bank.RefCount > 0);
}
