/*
 * Covers the way from installed content to the main scene: bundles opened again after a repair,
 * launchers that take turns at updating, and the choices offered when no update can be had. Frames
 * are run until a log line, an error or LastResult shows that the launcher has got to a certain
 * point. The skip setting and the resource manager are static, so the last test resets both.
 */
using Client.Content;
using Client.Game;
using Engine;
using Engine.Assets;
using Engine.Inputs;
using Engine.Scenes;

namespace Client.Tests;

public sealed class LauncherTests : GameTest {
    // The two buttons of the box, on a screen of 1280 x 720.
    static void Press(int button) {
        // The frames before the click let the box appear and take input, and those after it let
        // the choice work through. 400 and 880 lie 240 to either side of the middle of the 1280
        // wide screen.
        App.RunFrames(2);
        SimulatedInput.Click(button == 1 ? 400 : 880, 233);
        App.RunFrames(5);
    }

    [Fact]
    public void Repaired_bundles_are_read_again() {
        string[] files = [Path.Combine(Shipped, "builtin.bundle"), Path.Combine(Shipped, "town.bundle")];
        foreach (string file in files) File.WriteAllText(file, "half a town");
        ContentBundles.Open();
        // Each broken file is reported by itself and doesn't stop the opening of the other.
        Assert.Equal(files.Length, Errors.Count);
        Errors.Clear();
        foreach (string file in files) {
            var writer = new BundleWriter(Path.GetFileNameWithoutExtension(file));
            writer.Add("sign.txt", "sign", typeof(TextAsset), "harbour"u8);
            // The stream closes at the end of each round, so both files are complete on disk
            // before OpenAnew reads them.
            using var to = File.Create(file);
            writer.Save(to);
        }
        ContentBundles.OpenAnew();
        Assert.Equal(("harbour", "harbour"), (Bundle.All[0].Load<TextAsset>("sign")?.Text, Asset.BuiltIn<TextAsset>("sign")?.Text));

        // A newer game was copied over this one, and hasn't the second any more.
        File.Move(files[1], files[1] + ".old");
        // The list is written while the town has another name, so afterwards town.bundle lies in
        // the folder without being listed, and must not be opened. The built-in bundle is still in
        // place, yet All is empty: it is reached through Asset.BuiltIn.
        ContentTree.Write(Shipped);
        File.Move(files[1] + ".old", files[1]);
        ContentBundles.OpenAnew();
        Assert.Empty(Bundle.All);
    }

    [Fact]
    public void Two_windows_update_one_after_the_other() {
        string turn = RuntimeConst.PatchPath + ".lock";
        // An open file that nobody may share stands in for a second window that is updating.
        var other = new FileStream(turn, FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None);
        var launcher = new SceneObject("Launcher").Add<Launcher>();
        // The condition can't come true, so this just lets time pass in which the launcher must
        // keep waiting.
        App.RunUntil(static () => false, 0.5f);
        Assert.False(HasLooked());
        other.Dispose();
        Assert.True(App.RunUntil(HasLooked));
        // The launcher holds the turn by now, so nobody else can get it.
        Assert.False(PatchTurn.TryTake());

        // Whoever leaves it for another scene doesn't keep the turn.
        launcher.SceneObject.DestroyNow();
        Assert.True(PatchTurn.TryTake());
        PatchTurn.GiveBack();
        Errors.Clear();                                 // the fonts' data are missing

        bool HasLooked() => Lines.Exists(static line => line.Contains("base manifest unavailable"));
    }

    [Fact]
    public void The_player_chooses_what_happens_without_an_update() {
        new SceneObject("Launcher").Add<Launcher>();    // the list that all updates build on is missing
        Assert.True(App.RunUntil(static () => AndroidQaCdnUpdates.LastResult == "base manifest unavailable"));
        // The first button tries the update again, so the resource manager must not have been
        // started yet.
        Press(1);
        Assert.DoesNotContain(Lines, static line => line.Contains("NewResourceManager.Init"));
        Errors.Clear();                                 // the fonts' data are missing

        // The second button goes on with the installed content, which here ends at the missing
        // main scene. SkipUpdate then remembers the choice.
        Press(2);
        Assert.True(App.RunUntil(() => Errors.Exists(static e => e.Contains("main scene is missing"))));
        Assert.Single(Lines, static line => line.Contains("user chose installed content"));
        Assert.True(LauncherConfig.SkipUpdate);
        Errors.Clear();
        Press(1);                                       // tries again
        Assert.True(App.RunUntil(() => Errors.Exists(static e => e.Contains("main scene is missing"))));
        // In the box about the missing scene the same button ends the program.
        Press(2);
        Assert.False(App.IsStarted);
        Errors.Clear();
        LauncherConfig.SkipUpdate = false;
        NewResourceManager.Instance.Uninit();
    }
}
