namespace Bay;

/// <summary>How often somebody may do what many hear of, or how far: so much at once, and so much a second for long. Its time is that of the town.</summary>
sealed class Allowance(double most, double inASecond) {
    double taken, since;

    public bool Take(double now, double much = 1) {
        (taken, since) = (Math.Max(0, taken - (now - since) * inASecond), now);
        if (taken + much > most) return false;
        taken += much;
        return true;
    }
}
