/*
 * Sends a patch pipeline through success and several kinds of failure, and checks that its
 * callback is told the right outcome each time. Pipeline hands out the work, Work wraps a
 * coroutine that waits some frames and may throw, and Host is the component the coroutine runs on.
 */
using System.Collections;
using Client.Game;
using Engine;
using Engine.Scenes;
using Engine.Tests;

namespace Client.Tests;

public sealed class PatchPipelineTests : EngineTest {
    /// <summary>
    /// Takes a function instead of an enumerator, because an enumerator can be run through just
    /// once and each start needs a fresh one.
    /// </summary>
    sealed class Work(Func<IEnumerator> steps) : BasePatchWorkFlow("work") {
        public override IEnumerator StartWorkInternal(PatchPipeline? pipeline) => steps();
    }

    sealed class Pipeline(Func<BasePatchWorkFlow> make) : LauncherPatchPipeline {
        public override BasePatchWorkFlow InitWorkFlow() => make();
        public override void OnPatchBegin() { }
    }

    sealed class Host : Component;

    /// <summary>
    /// An iterator runs nothing until its first step, so even with 0 frames the error comes out of
    /// the running coroutine and not out of the call.
    /// </summary>
    static IEnumerator Steps(int frames, bool fails) {
        for (; frames > 0; frames--) yield return null;
        if (fails) throw new IOException("the disk is full");
    }

    [Theory]
    [InlineData("well", true)]
    [InlineData("throws at the start", false)]
    [InlineData("throws at once", false)]
    [InlineData("throws later", false)]
    [InlineData("throws later, with another way", true)]
    [InlineData("throws later, and so does the other way", false)]
    [InlineData("has no place to run", false)]
    public void An_update_always_tells_how_it_ended(string kind, bool isWell) {
        var host = new SceneObject("host").Add<Host>();
        // An inactive host can't run a coroutine, but the caller must still get an answer.
        host.SceneObject.Active = kind != "has no place to run";
        var pipeline = new Pipeline(() => {
            if (kind == "throws at the start") throw new IOException("the disk is full");
            var work = new Work(() => Steps(kind == "throws at once" ? 0 : 2, kind.StartsWith("throws", StringComparison.Ordinal)));
            // "another way" contains "other" too, so both such cases get a substitute work. It
            // fails as well when the name says "so does".
            if (kind.Contains("other")) work.SetOnError(() => new Work(() => Steps(1, kind.Contains("so does"))), false);
            return work;
        }) { CoroutineProxy = host };
        for (int time = 0; time < 2; time++) {          // the place is free again
            (bool, AbortPipelineErrorCode)? ended = null;
            pipeline.Start((success, error) => ended = (success, error));
            App.RunFrames(8);
            Assert.Equal((isWell, isWell ? AbortPipelineErrorCode.None : AbortPipelineErrorCode.PATCH_ABORT_ERROR), ended);
        }
        // Passes on an empty list too, as when the work goes well.
        Assert.All(Errors, static e => Assert.Contains("the disk is full", e));
        Errors.Clear();
    }
}
