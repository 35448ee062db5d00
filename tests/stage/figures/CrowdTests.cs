/*
 * Checks how a crowd is turned into GPU batches: which number a texture sheet gets, which people
 * land in which draw, who is culled, and how the worker thread is waited for. People are
 * registered by id and part, RefreshData or a late update brings the changes into the batches, and
 * the tests read Built, Chosen or Count from there. CharacterGpuManager.Instance is shared by the
 * tests, so each one that uses it opens with Init, ends with Uninit and turns AsyncState on again
 * where it was switched off. Loading needs frames, which is why some checks run the engine until a
 * batch has filled.
 */
using System.Numerics;
using Client.Stage;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Tests;

namespace Stage.Tests.Figures;

public sealed class CrowdTests : EngineTest {
    [Fact]
    public void Sheets_are_shared_and_their_numbers_come_back() {
        var sheets = new Texture2DRenderData();
        // The second "coat" gets the number 0 again and raises its count to two, so two
        // UnRefTexture calls are needed before 0 is free.
        Assert.Equal([0, 0, 1], new[] { "coat", "coat", "vest" }.Select(key => sheets.RefTexture(key, null, null)));
        sheets.UnRefTexture("coat");
        Assert.Equal(2, sheets.RefTexture("scarf", null, null));         // somebody still wears the coat
        sheets.UnRefTexture("coat");
        Assert.Equal(0, sheets.RefTexture("cap", null, null));
        // Cap, vest and scarf hold 0, 1 and 2, so the loop fills the rest from 3 upwards. With all
        // places taken a new key gets -1.
        for (int i = 3; i < Texture2DRenderData.MostTextures; i++) Assert.Equal(i, sheets.RefTexture($"{i}", null, null));
        Assert.Equal(-1, sheets.RefTexture("one more", null, null));
    }

    [Fact]
    public void Everybody_is_in_the_draw_of_their_sheet_however_many_there_are() {
        const int dress = (int)CharacterAnimationEnum.CharacterPartType.Dress;
        var people = Enumerable.Range(0, 3000).Select(static i => {
            var one = new CharacterData();
            // Of 3000 people, the 1000 with i % 3 == 0 have no sheet and belong to no draw. Of the
            // others, 1000 ask for layer 70 and 1000 for layer 5, which gives two batches of 1000.
            one.refTextureDict[dress] = i % 3 == 0 ? null : "coat";
            one.dataDict[dress * CharacterData.Vectors] = new(i % 3 == 1 ? 70 : 5, 8, 0, -1);
            return one;
        }).ToArray();
        var batches = Enumerable.Range(0, 2).Select(index => new CharacterGpuConfigIndex(dress, index, null!, null!)).ToList();
        // Rebuild hands back a second step, which is run here at once. Built is read only after
        // it.
        foreach (var batch in batches) batch.Rebuild(people)();
        Assert.Equal([1000, 1000], batches.Select(static b => b.Built.Length));
        // A group has 64 layers, so 70 - 64 = 6 in batch 1. Index 999 is the last entry, which
        // shows that nobody was cut off.
        Assert.Equal(new Vector4(6, 8, 0, -1), batches[1].Built[999].Data1);        // 70 is the layer 6 of the second group
    }

    [Fact]
    public void A_step_is_seen_in_the_next_picture_and_leaves_the_others_alone() {
        const int dress = (int)CharacterAnimationEnum.CharacterPartType.Dress;
        var crowd = CharacterGpuManager.Instance;
        crowd.Init();
        crowd.RegConfig(dress, Asset.BuiltIn<Mesh>("Quad"), new Material(Shader.Find("Sprite")));
        // Reads the x of everybody in the order of the batch; the W of the first row holds it.
        // Once the batch has people the wait passes at once, so a moved figure has to be in Built
        // without further frames.
        float[] Places() {
            crowd.RefreshData();
            Waiting.Until(() => crowd.InitCharacterGpuRenderInfo(dress)![0] is { Count: > 0 }, static () => Engine.App.RunFrames(1));
            return [.. crowd.InitCharacterGpuRenderInfo(dress)![0].Built.ToArray().Select(static one => one.X.W)];
        }
        void Stand(int id, float x) => crowd.RegInfo(id, Matrix4.Pose(new(x, 0, 0), Quaternion.Identity, Vector3.One));
        // Registers the dress first and the pose after it; the later calls of Stand change only
        // the pose.
        for (int id = 1; id <= 3; id++) { crowd.RegInfo(id, dress, "coat", null, null); Stand(id, id); }
        Assert.Equal([1, 2, 3], Places());
        Stand(2, 20);
        Assert.Equal([1, 20, 3], Places());
        crowd.UnRegInfo(1);                             // the last one takes the place
        Stand(3, 30);
        crowd.AsyncState = false;                       // in their order, without the worker
        // Sorted before comparing, because the removal of 1 has moved the last figure into its
        // place and the batch no longer follows the ids.
        Assert.Equal([20, 30], Places().Order());
        Stand(2, 40);
        Assert.Equal([30, 40], Places().Order());
        crowd.AsyncState = true;
        crowd.Uninit();
    }

    [Fact]
    public void People_who_are_kept_are_seen_in_the_next_scene_too() {
        const int body = (int)CharacterAnimationEnum.CharacterPartType.Body;
        var crowd = CharacterGpuManager.Instance;
        // The figure and its shirt are set up once, before the first Init. The second pass
        // therefore only succeeds if the figure comes back into the crowd after an Uninit without
        // being dressed again.
        var one = RD_Utils.GetCharacterCopyRender();
        one.AddRender().SetTextureData(body, "shirt", null, null);
        for (int scene = 0; scene < 2; scene++) {
            crowd.Init();
            crowd.RegConfig(body, Asset.BuiltIn<Mesh>("Quad"), new Material(Shader.Find("Sprite")));
            one.Place(scene, 0, 0, 0, 1);
            RD_Utils.TestLateUpdate();
            // The pattern asks for exactly one batch with exactly one person, so a figure left
            // over from the first pass would be noticed as well.
            Waiting.Until(() => crowd.InitCharacterGpuRenderInfo(body) is [{ Count: 1 }], static () => Engine.App.RunFrames(1));
            crowd.Uninit();
        }
        RD_Utils.ReleaseCharacterCopyRender(one);
    }

    [Fact]
    public void Those_in_view_are_drawn_and_the_nearest_first() {
        const int head = (int)CharacterAnimationEnum.CharacterPartType.Head;
        var shader = Asset.Parse<Shader>("""
            #shader People
            readonly buffer CharacterOrder { uint order[]; };
            #pass Forward
            #vertex
            void main() { gl_Position = vec4(order[instanceNumber]); }
            #fragment
            void main() { pixel = vec4(1); }
            """);
        var crowd = CharacterGpuManager.Instance;
        crowd.Init();
        crowd.RegConfig(head, Asset.BuiltIn<Mesh>("Quad"), new Material(shader));
        // Distances along z. The planes below keep z from 0 to 100, so -50 and 400 fall out and
        // four remain.
        float[] places = [30, 12, -50, 20, 400, 11];
        for (int id = 0; id < places.Length; id++) {
            crowd.RegInfo(id, head, "cap", null, null);
            crowd.RegInfo(id, Matrix4.Pose(new(0, 0, places[id]), Quaternion.Identity, Vector3.One));
        }
        // No RefreshData follows, so with the worker off the batch has to be complete when Choose
        // reads it.
        crowd.AsyncState = false;
        var batch = crowd.InitCharacterGpuRenderInfo(head)![0];
        // A point is inside when the dot product with the normal plus W isn't negative: z >= 0 for
        // the first plane, 100 - z >= 0 for the second.
        Vector4[] planes = [new(0, 0, 1, 0), new(0, 0, -1, 100)];
        Assert.Equal(4, batch.Choose(planes, default, CommandList.Now));
        var chosen = new List<float>();
        // Chosen holds indexes into Built, not ids. Built keeps its own order; only the indexes
        // are sorted by distance from the eye, here the origin.
        foreach (uint one in batch.Chosen) chosen.Add(batch.Built[(int)one].Z.W);
        Assert.Equal([11, 12, 20, 30], chosen);
        crowd.AsyncState = true;
        crowd.Uninit();
    }

    [Fact]
    public void Who_changes_somebody_never_waits_for_a_late_worker() {
        const int dress = (int)CharacterAnimationEnum.CharacterPartType.Dress;
        var crowd = CharacterGpuManager.Instance;
        crowd.Init();
        crowd.RegConfig(dress, Asset.BuiltIn<Mesh>("Quad"), new Material(Shader.Find("Sprite")));
        var gate = new ManualResetEventSlim();
        // Keeps the worker busy until the gate opens, so nothing posted after it can be done while
        // the loop runs.
        GpuWorkerSwitcher.PostWorker(() => gate.Comes());
        GpuWorkerSwitcher.SetFinish();
        var counts = new List<int>();
        for (int id = 1; id <= 4; id++) {
            // Three people come and then the first one goes, so the counts are 1, 2, 3 and 2, each
            // seen right after its own change.
            if (id < 4) crowd.RegInfo(id, dress, "coat", null, null); else crowd.UnRegInfo(1);
            crowd.RefreshData();
            counts.Add(crowd.InitCharacterGpuRenderInfo(dress)![0].Count);
        }
        // Opened before Uninit, so that the worker isn't still held when the crowd is taken down.
        gate.Set();
        crowd.Uninit();
        Assert.Equal([1, 2, 3, 2], counts);
    }

    [Fact]
    public void A_late_worker_is_waited_for_and_an_error_does_not_end_it() {
        GpuWorkerSwitcher.Init();
        using var gate = new ManualResetEventSlim();
        int done = 0;
        GpuWorkerSwitcher.PostWorker(() => gate.Comes());
        GpuWorkerSwitcher.SetFinish();
        // The gate is shut, so the mark can't be reached and the wait gives up after two
        // milliseconds.
        Assert.False(GpuWorkerSwitcher.WaitFinish(0.002f));
        GpuWorkerSwitcher.PostWorker(static () => throw new InvalidOperationException("worker"));
        // The sleep keeps this job unfinished after the first mark has passed. A wait that took
        // the first mark for the second would read done as 0.
        GpuWorkerSwitcher.PostWorker(() => { Thread.Sleep(30); done = 1; });
        GpuWorkerSwitcher.SetFinish();
        gate.Set();
        Assert.True(GpuWorkerSwitcher.WaitFinish((float)Waiting.Longest.TotalSeconds));          // not by the mark of before
        Assert.Equal(1, done);
        Engine.App.RunFrames(1);                        // the log of other threads comes with the next frame
        Assert.Contains("worker", TakeError());
        GpuWorkerSwitcher.UnInit();
    }
}
