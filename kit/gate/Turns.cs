using System.Diagnostics;

namespace Gate;

/// <summary>A rate limit, how often somebody may do something: so many times at once, and so many a second for long.</summary>
sealed class Turns(int most, double inASecond) {
    double left = most;
    long since = Stopwatch.GetTimestamp();

    /// <summary>How many there are now.</summary>
    public int Left {
        get {
            left = Math.Min(most, left + Stopwatch.GetElapsedTime(since).TotalSeconds * inASecond);
            since = Stopwatch.GetTimestamp();
            return (int)left;
        }
    }

    public bool Take(int many = 1) {
        if (Left < many) return false;
        left -= many;
        return true;
    }
}
