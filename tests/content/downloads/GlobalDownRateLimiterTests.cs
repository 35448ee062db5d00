using ZkAsset;

namespace Base.Tests;

public sealed class GlobalDownRateLimiterTests : IDisposable {
    readonly GlobalDownRateLimiter limiter = new();

    public void Dispose() => GlobalDownRateLimiter.CloseNetLimit = true;

    bool Waits(long bytes, int priority, bool limit = true) => !limiter.WaitIfNeeded(bytes, priority, limit).IsCompleted;

    [Fact]
    public void Without_budget_bytes_are_only_counted() {
        limiter.Init(1, 1000);
        limiter.AddRemainingDownloadBytes(1000);
        Assert.False(Waits(600, 1));
        limiter.GetRemainingDownloadBytes(out ulong remaining);
        Assert.Equal(400ul, remaining);
        GlobalDownRateLimiter.CloseNetLimit = false;
        Assert.False(Waits(600, 1, limit: false));
        limiter.GetRemainingDownloadBytes(out remaining);
        Assert.Equal((0ul, 1200L), (remaining, limiter.GetTotalDownloadedBytes()));     // more came than was announced
    }

    [Fact]
    public void Priorities_share_the_budget_by_weight() {
        GlobalDownRateLimiter.CloseNetLimit = false;
        Assert.False(Waits(long.MaxValue, 1));          // no budget yet
        limiter.SetLimitKBps(100);
        Assert.Equal(102_400ul, limiter.GetLimitBps());

        limiter.Init(1000, 1000);                       // a million bytes in a window that this test never sees end
        Assert.False(Waits(1_000_000, 3));
        Assert.True(Waits(1, 3));
        Assert.False(Waits(250_000, 1));                // a quarter for the second priority
        Assert.True(Waits(1, 1));
        Assert.True(Waits(1, 0));
    }

    [Fact]
    public async Task An_expired_window_begins_anew_and_nobody_waits_longer() {
        GlobalDownRateLimiter.CloseNetLimit = false;
        limiter.Init(1, 0.05f);
        await Task.Delay(60);
        Assert.False(Waits(1000, 1));                   // ends the old window and does not count in the new one
        await limiter.WaitIfNeeded(1000, 1, true).AsTask().WaitAsync(Waiting.Longest);
        limiter.Init(1, 0);
        for (int i = 0; i < 3; i++) Assert.False(Waits(1000, i));
    }
}
