/*
 * Checks that PairedCallTracker logs an error when Enter and Leave don't match or when a call
 * comes from another thread than the captured one.
 */
using Client.Chat;
using Engine;
using Engine.Tests;

namespace Client.Tests.Chat;

public sealed class PairedCallTests : EngineTest {
    [Fact]
    public void Broken_pairs_are_logged() {
        // The counts are static, so those of earlier tests have to go first.
        PairedCallTracker.Forget();
        PairedCallTracker.CaptureMainThread();
        PairedCallTracker.Leave("a");
        Assert.Contains("item=a reason=反注册多于注册（计数 < 0） count=-1", TakeError());
        PairedCallTracker.Enter("a", true);
        PairedCallTracker.Enter("a", true);
        // The count goes from -1 over 0 and 1 to 2 here without an error. The next Enter with true
        // makes it 3 and is logged.
        PairedCallTracker.Enter("a", false);
        Assert.Empty(Errors);
        PairedCallTracker.Enter("a", true);
        Assert.Contains("count=3", TakeError());
        Assert.Equal((3, 0), (PairedCallTracker.GetCount("a"), PairedCallTracker.GetCount("b")));
        Waiting.OnOtherThread(static () => PairedCallTracker.Leave("a"));
        App.RunFrames(1);                               // in which other threads get into the log
        Assert.Contains("非主线程调用: item=a op=Leave", TakeError());
    }
}
