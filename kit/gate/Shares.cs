using System.Net;
using Kestrix.Core;
using Kit;

namespace Gate;

/// <summary>
/// A rate limit for all who come together: so much at once, and so much a second for long. No network gets more of it
/// than is left for the others. For any thread.
/// </summary>
sealed class Shares(int most, double inASecond) {
    const int SlowerForOne = 30, SlowerForRegion = 2, MostNetworks = 1000;

    readonly Lock access = new();
    readonly TokenBucket all = new(most, inASecond);
    readonly Dictionary<string, TokenBucket> networks = [];

    /// <summary>With none it only says whether there is something left.</summary>
    public bool Take(IPAddress from, int many = 1) {
        string[] its = Networks.Of(from);
        lock (access) {
            double now = Loop.Seconds;
            TokenBucket region = BucketOf(its[0], SlowerForRegion), household = BucketOf(its[1], SlowerForOne);
            double had = most - Math.Min(region.Left(now), household.Left(now));
            if (had + Math.Max(1, many) > all.Left(now) || !household.Take(now, many)) return false;
            region.Take(now, many);
            all.Take(now, many);
            (networks[its[0]], networks[its[1]]) = (region, household);
            if (networks.Count > MostNetworks) foreach ((string one, TokenBucket bucket) in networks) if (bucket.Left(now) == most) networks.Remove(one);
            return true;
        }
    }

    TokenBucket BucketOf(string network, int slower) => networks.TryGetValue(network, out TokenBucket? its) ? its : new(most, inASecond / slower);
}
