/*
 * Follows the sound banks while she travels, and while the game restarts in the middle of things.
 * Conditions are awaited over frames, since banks come and go with a delay. Plays asks whether a
 * bank is in use, and Now lists the banks for the message of a failed check.
 */
using Client.Audio;
using Client.Game;
using Client.UI;
using Engine;
using Engine.Sounds;
using static Client.Tests.TownScripts;

namespace Client.Tests;

/// <summary>Each place of the coast is heard, and its sounds go when she has gone.</summary>
public sealed class CoastSoundTests : IDisposable {
    readonly Run run = new();

    public void Dispose() => run.Dispose();

    [Fact]
    public void Banks_come_and_go_with_the_places() {
        run.Start();
        Assert.True(App.RunUntil(static () => Plays("Town.bnk") && Plays("Coast.bnk") && Plays("Play_Amb.bnk")), Now);
        Do("coast.travel 'mill'");
        // The town's bank has to leave the list altogether; a reference count of 0 would not be
        // enough.
        Assert.True(App.RunUntil(static () => Plays("Mill.bnk") && !Banks.Exists(static bank => bank.Name == "Town.bnk")), Now);
        Assert.True(App.RunUntil(static () => AudioManager.GetRTPCValue("Near_Sea") is >= 0 and < 0.3f), "the sea is still near");
        Assert.True(AD_WwisePlayer.globalPlayer.Alive());
        Assert.Equal("Hero", AD_WwisePlayer.globalPlayer!.Name);

        Do("bag.open()");
        Assert.True(App.RunUntil(static () => MUIBlockMgr.Instance.RectOn), "a window covers the world");
        // The restart comes while a window is open, so that what the window has registered must be
        // cleared as well as the sounds.
        GameMain.Instance!.RestartGame(false);          // in the middle of the tune
        Assert.True(App.RunUntil(static () => Plays("Town.bnk") || Plays("Mill.bnk")), Now);
        // Exactly one entry with one reference: a restart that kept the old reference would leave
        // 2, and the bank could never go.
        Assert.True(App.RunUntil(static () => Banks.Count(static bank => bank is { Name: "Coast.bnk", RefCount: 1 }) == 1), Now);
        Assert.True(App.RunUntil(static () => MUIBlockMgr.Instance is { RectOn: false, BlockCheckTransforms.Count: 1 }), "that window isn't forgotten");
        run.End();
        Assert.False(Sound.IsOpen);
    }

    static List<BankInfo> Banks => AD_WwiseManager.Instance.GetAllBankInfos();

    /// <summary>
    /// Evaluated as an argument after the wait is over, so it shows the banks as they were when the
    /// wait gave up.
    /// </summary>
    static string Now => string.Join(", ", Banks.Select(static bank => $"{bank.Name} {bank.State} {bank.RefCount}"));

    static bool Plays(string name) => Banks.Exists(bank => bank.Name == name && bank.RefCount > 0);
}
