/*
 * Runs 600 random sequences in which the content of sectors interferes with the streaming that
 * creates or removes it. Each sequence builds a level, changes quality and place, runs frames and
 * delivers content, then takes all down and checks that no handle, data view or sector is left.
 * All choices come from one random generator with the sequence's number as seed, so a failure can
 * be repeated, and its steps are in the message.
 */
using Client.Stage;
using Engine;
using Engine.Scenes;
using Engine.Tests;
using Vexmoor;

namespace Stage.Tests;

/// <summary>Objects of sectors that change the quality, the view, or leave the scene, as they come and go.</summary>
public sealed class MeddlingTests : EngineTest {
    static readonly string[] templates = ["hut.prefab", "flag.prefab", "lamp.prefab"];
    static readonly WorldStreamFacade facade = WorldStreamFacade.Instance;
    static readonly List<string> steps = [];
    static Random random = new(0);
    static int depth, x;

    sealed class Meddler : Component {
        protected override void OnEnabled() => Meddle();
        protected override void OnDisabled() => Meddle();
    }

    static void Meddle() {
        // Meddling can set off more meddling, so it stops at five levels within each other. Of the
        // calls that remain, about one in three does something.
        if (depth > 4 || random.Next(3) > 0) return;
        depth++;
        int what = random.Next(20);
        steps.Add("(" + what);
        // Of 20 numbers, 0 to 8 pick a quality, 9 to 13 a view range of 10 to 50, 14 to 18 a place
        // from 0 to 160, and 19 switches the level off.
        if (what < 9) facade.ChangeQuality(what % 3);
        else if (what < 14) WS_WorldStreamProxy.SetViewRange(0, what * 10 - 80, 0, 0, 0, 0);
        else if (what < 19) x = (what - 14) * 40;
        else Scene.Find<LevelStreaming>()?.Enabled = false;
        steps.Add(")");
        depth--;
    }

    [Fact]
    public void Nothing_stays_behind() {
        for (int seed = 0; seed < 600; seed++) {
            (random, x) = (new(seed), 0);
            steps.Clear();
            // About a third of the requests find their content there already, so objects can also
            // wake, and meddle, inside the request.
            var files = new LevelFiles("", 10, templates) { IsAtHand = static () => random.Next(3) == 0 };
            foreach (string name in templates) files.Templates[name] = static () => LevelFiles.Hut().Add<Meddler>().SceneObject;
            ResMgr.Instance.Init(files);
            var view = facade.CreateView(true);
            view.ViewPositionFunc = static () => new(x, 0, 0);
            StreamingWorld? world = null;
            void Note(StreamingWorld begun, StreamingWorld.EWorldState state) => world = begun;
            // The world is caught while the level is added, as the facade may no longer have it
            // after a meddler has switched the level off.
            facade.OnWorldStateChanged += Note;
            var level = new SceneObject("level").Add<LevelStreaming>();
            facade.OnWorldStateChanged -= Note;
            for (int i = 0; i < 12; i++) {
                // 0 to 2 change the quality, 3 to 5 move to 90, 120 or 150, 6 to 8 run a frame, 9
                // to 11 deliver up to 200 items, and 12 to 15 deliver one to four.
                int what = random.Next(16);
                steps.Add($"{what}");
                if (what < 3) facade.ChangeQuality(what);
                else if (what < 6) x = what * 30;
                else if (what < 9) App.RunFrames(1);
                else files.Deliver(what < 12 ? 200 : what - 11);
            }
            // Anything above 4 makes Meddle return at once.
            depth = 9;                                  // nobody meddles with the end
            level.SceneObject.DestroyNow();
            depth = 0;
            facade.DestroyView(view);
            facade.ChangeQuality(0);
            ResMgr.Instance.Init(null);
            if (!files.IsEmpty || Scene.FindAll<LevelStreamingSector>(true).Count > 0 || world!.worldState != StreamingWorld.EWorldState.Disposed)
                Assert.Fail($"Sequence {seed}, {string.Join(" ", steps)}: {files.Handles} handles, {world!.worldState}");
        }
    }
}
