/*
 * Checks the platform bridge at its two ends: calls that go through ZkSDKProxy to modules and come
 * back as answers, and work that other threads hand to the main thread. Answers, queued work and
 * runner tasks are written as short texts into the shared list heard, so a test can compare what
 * came and in which order. Frames move on when a test calls App.RunFrames or App.RunUntil, and an
 * empty list before that shows that delivery waits for a frame. Modules, callbacks,
 * ZkSDK.Initialized and CoroutineRunner.Instance are reached statically, so the order of set-up
 * within a test matters.
 */
using Engine;
using Engine.Scenes;
using Engine.Tests;
using Zk;

namespace Client.Tests.Sdk;

/// <summary>Calls of the platform's modules, their answers, and work for the main thread.</summary>
public sealed class BridgeTests : EngineTest {
    readonly List<string> heard = [];

    sealed class Receiver(List<string> heard, string name) : ISDKCallback {
        /// <summary>
        /// Empty or null data leaves a blank at the end of the line, which is why some expected
        /// texts end in a space.
        /// </summary>
        public void OnSDKCallback(string moduleName, string functionName, ZkSDKBaseRet result) =>
            heard.Add($"{name}: {moduleName}.{functionName} {result.IsSuccess()} {result.data}");
    }

    sealed class Kitchen() : SDKModule("Kitchen") {
        public override void Call(string function, string parameters) {
            // Answers from a pool thread and under another name than the one called: cook comes
            // back as cooked. Other functions go to the base class, whose answer is the failed
            // result that the test sees for fly.
            if (function == "cook") Task.Run(() => Answer("cooked", parameters)); else base.Call(function, parameters);
        }
    }

    [Fact]
    public void Answers_come_later_on_the_main_thread_to_whoever_waits_for_the_module_or_the_function() {
        DesktopSDKBridge.Add(new Kitchen());
        ZkSDKProxy.RegisterCallback("cooked", new Receiver(heard, "cook"));
        ZkSDKProxy.RegisterCallback("login", new Receiver(heard, "login"));
        ZkSDKProxy.Call("Kitchen", "cook", "soup");
        ZkSDKProxy.Call("Bakery", "login", "");                                 // no such module: the answer is an error, not silence
        // The answer to cook may be ready on its own thread by now, but no frame has run, so
        // nobody may have heard it.
        Assert.Empty(heard);
        Assert.True(App.RunUntil(() => heard.Count == 2));
        // The two answers have no fixed order between them, as one comes from a pool thread, so
        // the list is sorted before it is compared.
        Assert.Equal(["cook: Kitchen.cooked True soup", "login: Bakery.login False "], heard.Order());

        heard.Clear();
        // The receiver for cooked is still registered here. The expected lines all begin with
        // kitchen, so a receiver of the module's name goes before one of the function's name, and
        // an answer is told once.
        ZkSDKProxy.RegisterCallback("Kitchen", new Receiver(heard, "kitchen"));
        ZkSDKProxy.Call("Kitchen", "cook", "soup");
        ZkSDKProxy.Call("Kitchen", "fly", "");
        Assert.True(App.RunUntil(() => heard.Count == 2));
        Assert.Equal(["kitchen: Kitchen.cooked True soup", "kitchen: Kitchen.fly False "], heard.Order());
        // A call that needs a value at once can't wait for an answer, so a missing method shows as
        // an exception.
        Assert.Throws<SDKMethodNotFoundException>(() => ZkSDKProxy.CallInt("Kitchen", "count", ""));
    }

    [Theory]
    [InlineData("""{"sdkId":"a","funcName":"told","data":"{\"code\":0,\"msg\":\"\",\"data\":\"\"}"}""", true)]
    [InlineData("""{"sdkId":"a","funcName":"told","data":{"code":"0","msg":"","data":{"x":1}}}""", true)]          // of another type, but clear
    [InlineData("""{"sdkId":"a","funcName":"told","data":"{\"code\":0,\"msg\":\"m\"}"}""", false)]
    [InlineData("""{"sdkId":"a","funcName":"told","data":"{\"code\":0,\"msg\":\"m\",\"data\":null}"}""", false)]
    [InlineData("""{"sdkId":"a","data":"{}"}""", false)]
    public void An_answer_that_lacks_something_reaches_nobody(string text, bool isHeard) {
        ZkSDKProxy.RegisterCallback("told", new Receiver(heard, "it"));
        // Delivered within the call: the count is checked without running a frame.
        ZkSDKProxy.OnSDKCallback(text);
        Assert.Equal(isHeard ? 1 : 0, heard.Count);
        if (!isHeard) Assert.DoesNotContain("code", TakeError());               // the log names the call, not what was in it
    }

    [Fact]
    public void Work_of_other_threads_runs_once_the_services_have_started_and_errors_hold_up_nobody() {
        new SceneObject("ZkSDK").Add<ZkSDKProxy>();
        ZkSDKProxy.Enqueue(() => heard.Add("first"));
        ZkSDKProxy.Enqueue(() => throw new InvalidOperationException("a fault"));
        // Adds work while the queue is being emptied. It has to wait for the next frame, so work
        // that queues itself again can't hold a frame for ever.
        ZkSDKProxy.Enqueue(() => ZkSDKProxy.Enqueue(() => heard.Add("later")));
        App.RunFrames(2);
        Assert.Empty(heard);
        // Until this is set, the queue is kept and not run, as the two frames before have shown.
        // The flag is static, so finally sets it back for the tests that follow.
        ZkSDK.Initialized = true;
        try {
            App.RunFrames(1);
            Assert.Equal(["first"], heard);
            App.RunFrames(1);
            Assert.Equal(["first", "later"], heard);
            Assert.Contains("a fault", TakeError());
        } finally { ZkSDK.Initialized = false; }
    }

    [Fact]
    public void The_runner_repeats_and_a_new_start_gets_a_new_one() {
        CoroutineRunner.RunOnMainThread(() => heard.Add("lost"));
        // Without a runner the call leaves an error in the log and doesn't throw.
        Assert.Contains("not initialized", TakeError());
        for (int start = 0; start < 2; start++) {
            var services = new SceneObject("ZkSDK");
            CoroutineRunner.EnsureInitialized(services);
            heard.Clear();
            var runner = CoroutineRunner.Instance!;
            runner.StartLoopTask(3, 0.1f, () => heard.Add("turn"), () => heard.Add("end"));
            // Zero turns still end the task, and at once: nothing is in the list before any frame
            // has run.
            runner.StartLoopTask(0, 0.1f, () => heard.Add("never"), () => heard.Add("nothing"));
            Waiting.OnOtherThread(() => CoroutineRunner.RunOnMainThread(() => heard.Add(MainThread.IsCurrent ? "posted" : "wrong thread"), 0.5f));
            Assert.Equal(["turn", "nothing"], heard);
            App.RunFrames(60);
            // The first turn ran inside StartLoopTask and the others follow at 0.1 s steps, so all
            // three and the end come before the work posted with a delay of 0.5 s. It was posted
            // from another thread but finds itself on the main one.
            Assert.Equal(["turn", "nothing", "turn", "turn", "end", "posted"], heard);
            services.Destroy();
            // Instance is cleared by the frame after Destroy. The second round then proves that
            // EnsureInitialized makes a working runner again.
            App.RunFrames(1);
            Assert.Null(CoroutineRunner.Instance);
        }
    }
}
