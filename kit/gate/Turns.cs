using System.Diagnostics;

namespace Gate;

/// <summary>How often somebody may do something: so many times at once, and so many a second for long.</summary>
sealed class Turns(int most, double inASecond) {
    double _left = most;
    long _since = Stopwatch.GetTimestamp();

    /// <summary>How many there are now.</summary>
    public int Left {
        get {
            _left = Math.Min(most, _left + Stopwatch.GetElapsedTime(_since).TotalSeconds * inASecond);
            _since = Stopwatch.GetTimestamp();
            return (int)_left;
        }
    }

    public bool Take() {
        if (Left < 1) return false;
        _left--;
        return true;
    }
}
