namespace Kestrix.Core;

/// <summary>
/// A token bucket, for rate limits: how often somebody may do something, or how much of it. So much at once, and so much a second for long. Whoever asks says
/// what time it is, in seconds.
/// </summary>
public sealed class TokenBucket(double most, double inASecond) {
    double taken, since;

    /// <summary>How much there is now.</summary>
    public double Left(double now) {
        (taken, since) = (Math.Max(0, taken - (now - since) * inASecond), now);
        return most - taken;
    }

    public bool Take(double now, double much = 1) {
        if (Left(now) < much) return false;
        taken += much;
        return true;
    }

    public void GiveBack(double much = 1) => taken = Math.Max(0, taken - much);
}
