using System.Net;
using Kit;

namespace Gate;

/// <summary>
/// A rate limit for all who come together: so much at once, and so much a second for long. No network gets more of it
/// than is left for the others. For any thread.
/// </summary>
sealed class Shares(int most, double inASecond) {
    const int SlowerForOne = 30, SlowerForRegion = 2, MostNetworks = 1000;

    readonly Lock access = new();
    readonly Turns all = new(most, inASecond);
    readonly Dictionary<string, Turns> networks = [];

    /// <summary>With none it only says whether there is something left.</summary>
    public bool Take(IPAddress from, int many = 1) {
        string[] its = Networks.Of(from);
        lock (access) {
            Turns region = TurnsOf(its[0], SlowerForRegion), household = TurnsOf(its[1], SlowerForOne);
            if (most - Math.Min(region.Left, household.Left) + Math.Max(1, many) > all.Left || !household.Take(many)) return false;
            region.Take(many);
            all.Take(many);
            (networks[its[0]], networks[its[1]]) = (region, household);
            if (networks.Count > MostNetworks) foreach ((string one, Turns turns) in networks) if (turns.Left == most) networks.Remove(one);
            return true;
        }
    }

    Turns TurnsOf(string network, int slower) => networks.TryGetValue(network, out Turns? its) ? its : new(most, inASecond / slower);
}
