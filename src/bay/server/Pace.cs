namespace Bay;

/// <summary>How long news waits that many hear: hardly when it is the first for a while, and longer and longer when it goes on. In seconds.</summary>
public sealed class Pace(double least, double most) {
    const double Growth = 2, Calm = 4;

    double wait, last = double.NegativeInfinity;

    public double Next(double now) {
        wait = Math.Clamp(wait * Growth - (now - last) / Calm, least, most);
        last = now;
        return wait;
    }
}
