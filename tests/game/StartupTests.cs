/*
 * Checks what happens between the start of the program and its first scenes: progress texts, logs
 * of other areas, hashed bundle names, the content check and the scene scaffold. ContentVerifier
 * works in the background: startNative or StartAhead begins a check, status stays "running" until
 * it ends, and then decisionLine tells whether the files were read in full or a stored proof was
 * enough. Its results are static, so the tests wait for the end of a check before they read them.
 */
using Client.Content;
using Client.Game;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Tests;
using Vexmoor;

namespace Client.Tests;

public sealed class StartupTests : EngineTest {
    /// <summary>
    /// The total picks the unit and the part done follows it: one byte below 1,048,576 is still
    /// shown in bytes, and 524,288 of 1,048,576 becomes 0.5 of 1.0 MiB.
    /// </summary>
    [Theory]
    [InlineData(0, 1048575, "0 / 1,048,575 bytes")]
    [InlineData(524288, 1048576, "0.5 / 1.0 MiB")]
    [InlineData(0, 1073741824, "0.00 / 1.00 GiB")]
    public void Sizes_have_fitting_units(long done, long total, string text) => Assert.Equal(text, Tq5Startup.BytesProgress(done, total));

    [Fact]
    public void What_the_areas_report_is_in_the_games_log() {
        // Connects the logs of the areas to the game's. The braces in the texts below must come
        // through as they are and not be taken for format placeholders.
        Areas.Join();
        TqSceneSpace.SpaceLog.Error("the grid has a {hole}");
        Assert.Equal("[TqSceneSpace] the grid has a {hole}", TakeError());
        Kestrix.Logging.EngineConsole.LogError("the gate is {shut}");
        Assert.Equal("the gate is {shut}", TakeError());
    }

    [Fact]
    public void The_launcher_is_found_by_its_key() {
        Assert.Equal("d7/d7d655c26e608f1e.bundle", Tq5Startup.GenHashFileName(Tq5Startup.GetLowerHashCode(Tq5Startup.LAUNCHER_BUNDLE_NAME)));
        // The folder is the top byte, padded to two digits, but the file name drops leading zeros:
        // hence "0a" beside "a00000000000001".
        Assert.Equal("0a/a00000000000001.bundle", Tq5Startup.GenHashFileName(0x0a00000000000001));
        // Letter case is ignored for plain Latin letters, but not for letters such as Ä.
        Assert.Equal(Tq5Startup.GetLowerHashCode("launcher.PREFAB"), Tq5Startup.GetLowerHashCode("Launcher.prefab"));
        Assert.NotEqual(Tq5Startup.GetLowerHashCode("Ä"), Tq5Startup.GetLowerHashCode("ä"));
    }

    [Fact]
    public void Damaged_content_is_named_and_a_proof_saves_the_next_check() {
        string root = Path.Combine(TemporaryFolder, "content"), staged = Path.Combine(TemporaryFolder, "staged"), file = Path.Combine(root, "town.bundle");
        Directory.CreateDirectory(root);
        File.WriteAllText(file, "houses");
        File.WriteAllText(Path.Combine(root, "sea.bundle"), "waves");
        ContentTree.Write(root);
        string digest = File.ReadAllText(Path.Combine(root, ContentTree.DigestFile));

        string proof = Path.Combine(Folders.Private, "content-proof.txt");
        // A folder in place of the proof file makes writing it fail. The check still completes,
        // and because no proof was kept, the next one is full again; the third can rely on the
        // proof.
        Directory.CreateDirectory(proof);               // can't be written
        Assert.Equal(("complete", "decision=FULL files=2 bad=0"), Check(digest));
        Directory.Delete(proof);
        Assert.Equal(("complete", "decision=FULL files=2 bad=0"), Check(digest));
        Assert.Equal(("complete", "decision=PROOF"), Check(digest));
        // The same length as before, so a comparison of sizes wouldn't notice the change.
        File.WriteAllText(file, "hauses");
        Assert.Equal(("failed", "decision=FULL files=2 bad=1"), Check(digest));
        Assert.Contains("town.bundle is missing or damaged", ContentVerifier.error);
        // The message is put together when it is read, so a change of language after the check
        // still translates it.
        AppConst.DefaultLanguage = "chinesesimplified";
        Assert.Contains("town.bundle 丢失或损坏", ContentVerifier.error);
        AppConst.DefaultLanguage = "english";
        File.Delete(file);
        Assert.Equal("failed", Check(digest).Status);
        File.WriteAllText(file, "houses");
        Assert.Equal("complete", Check(digest).Status);
        // A failed read while playing withdraws the proof: the check before this one completed,
        // yet the next reads both files again.
        BaseContentHealth.ReportBaseReadFailure("a bundle");
        Errors.Clear();
        Assert.Equal("decision=FULL files=2 bad=0", Check(digest).Decision);
        Assert.Equal("failed", Check(new string('0', 64)).Status);          // the list is not the one of this build

        (string Status, string Decision) Check(string wanted) {
            // The staged folder doesn't exist in this test. The reason at the end of the decision
            // line is cut off, so the expected texts hold the outcome alone.
            ContentVerifier.startNative(RecoveryContentRoot.Find(root, staged), wanted);
            Assert.True(App.RunUntil(static () => ContentVerifier.status != "running"));
            return (ContentVerifier.status, ContentVerifier.decisionLine.Split(" reason")[0]);
        }
    }

    [Fact]
    public void A_check_that_began_with_the_program_is_taken_over_once() {
        File.WriteAllText(Path.Combine(TemporaryFolder, "town.bundle"), "houses");
        ContentTree.Write(TemporaryFolder);
        var root = RecoveryContentRoot.Find(TemporaryFolder, "");
        // No digest is given here; it arrives with startNative. The first such call reports the
        // full check, and the second finds the proof.
        ContentVerifier.StartAhead(root);
        Assert.True(App.RunUntil(static () => ContentVerifier.status != "running"));
        foreach (string expected in new[] { "decision=FULL files=1 bad=0", "decision=PROOF" }) {
            ContentVerifier.startNative(root, File.ReadAllText(Path.Combine(TemporaryFolder, ContentTree.DigestFile)));
            Assert.True(App.RunUntil(static () => ContentVerifier.status != "running"));
            Assert.Equal(expected, ContentVerifier.decisionLine);
        }
    }

    [Theory]
    [InlineData("LuaPayload/launch.lua", "changed")]
    [InlineData("VFS/assetmeta.data", "changed")]
    [InlineData("VFS/assetmeta.data", null)]
    public void Content_that_will_be_used_is_what_is_checked(string file, string? text) {
        string shipped = Path.Combine(TemporaryFolder, "content"), staged = Path.Combine(TemporaryFolder, "staged");
        Write(shipped, "Recovery/LuaPayload/launch.lua", "return 1");
        Write(shipped, "VFS/assetmeta.data", "index");
        Write(shipped, "town.bundle", "houses");        // such are never staged
        ContentTree.Write(shipped);
        // A staged folder with nothing but an override doesn't count as content, so the shipped
        // one is still chosen.
        Write(staged, "VFS/LuaOverride/launch.lua", "a developer's own, which isn't content");
        Assert.Equal(shipped, Check().PhysicalRoot);
        // Staged paths lack the "Recovery" folder that the shipped script has. With script and
        // index both there, the staged folder is chosen, and the check completes although
        // town.bundle exists just in the shipped one.
        Write(staged, "LuaPayload/launch.lua", "return 1");
        Write(staged, "VFS/assetmeta.data", "index");
        Assert.Equal(staged, Check().PhysicalRoot);
        Assert.Equal("complete", ContentVerifier.status);

        LauncherConfig.UpdateBuildConfig("town_server", "bay.example");             // that has nothing of the game itself
        // A null text stands for a file that is gone. Changed or gone, the check has to fail and
        // name the file, even though the shipped copy is whole.
        if (text == null) File.Delete(Path.Combine(staged, file)); else Write(staged, file, text);
        Check();
        Assert.Equal("failed", ContentVerifier.status);
        Assert.Contains(Path.GetFileName(file), ContentVerifier.error);

        // Returns the root so that a test can see which folder was chosen, once the check of that
        // very root has ended.
        RecoveryContentRoot Check() {
            var root = RecoveryContentRoot.Find(shipped, staged);
            ContentVerifier.startNative(root, File.ReadAllText(Path.Combine(shipped, ContentTree.DigestFile)));
            Assert.True(App.RunUntil(static () => ContentVerifier.status != "running"));
            return root;
        }

        static void Write(string root, string name, string content) {
            Directory.CreateDirectory(Path.GetDirectoryName(Path.Combine(root, name))!);
            File.WriteAllText(Path.Combine(root, name), content);
        }
    }

    [Fact]
    public void Without_content_the_player_sees_why_and_can_try_again() {
        var start = new SceneObject("Start").Add<Tq5Startup>();
        // The text is shown if no error turns up in time, which would mean that the player is left
        // without a reason.
        Assert.True(App.RunUntil(() => Errors.Count > 0), "nobody says why");
        Assert.Contains("Native art digest unavailable: recovery_bootstrap_missing", TakeError());
        Assert.True(start.Alive());
    }

    [Fact]
    public void Missing_parts_of_a_scene_are_made_once() {
        var writer = new BundleWriter("roles");
        // The scene has an inactive camera root and a manager without the nodes it needs, so the
        // scaffold must keep the one and complete the other.
        writer.Add("roles.scene.json", RecoveryAndroidCreatorSceneScaffold.TargetSceneName, typeof(Scene), """
            { "objects": [
                { "name": "CameraRoot", "active": false },
                { "name": "CreateOrSelectRoleManager", "components": [ { "type": "LC_CreateOrSelectRoleManager" } ] }
            ] }
            """u8);
        string path = Path.Combine(TemporaryFolder, "roles.bundle");
        // The file is closed at the end of this statement, before the bundle is opened from it.
        using (var file = File.Create(path)) writer.Save(file);
        Bundle.Open(path);
        // Registering twice must not build the parts twice.
        RecoveryAndroidCreatorSceneScaffold.Register();
        RecoveryAndroidCreatorSceneScaffold.Register();
        var load = Scene.Load(RecoveryAndroidCreatorSceneScaffold.TargetSceneName)!;
        load.Finish();

        // The result counts the parts made. It is 0 because loading the scene already ran the
        // scaffold, which added a third root to the two in the file.
        Assert.Equal(0, RecoveryAndroidCreatorSceneScaffold.EnsureScene(load.Scene));
        Assert.Equal(3, load.Scene!.RootCount);
        // A part that was already there keeps its state: the camera root was saved inactive and
        // stays so.
        Assert.False(load.Scene.Root(0).Active);
        var manager = Scene.Find<LC_CreateOrSelectRoleManager>()!;
        Assert.Equal("sc_creator_002/_Model/Low/SelectRoleRoot/SelectRoleNode", manager.selectRoleNodeSceneNode!.Transform.Path);
        Assert.NotNull(manager.Transform.Find("VideoScreen/VideoScreenBG")!.SceneObject.Get<MeshRenderer>()!.Mesh);
        load.Scene.Root(0).DestroyNow();
        // With the camera root destroyed, the same call builds its parts again, more than ten of
        // them.
        Assert.True(RecoveryAndroidCreatorSceneScaffold.EnsureScene(load.Scene) > 10);
    }
}
