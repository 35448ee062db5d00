using System.Net;
using Kestrix.Core;
using Kit;

namespace Gate;

/// <summary>
/// A rate limit for all who come together: so much at once, and so much a second for long. A household may have a small part of what is left to the others,
/// and gets it back slowly. So there is something for whoever has had least of it, however many want everything. For any thread.
/// </summary>
/// <param name="part">Which part that is: a thirtieth, unless told otherwise.</param>
/// <param name="slower">So many times as long as for all together it takes until a household has it back.</param>
sealed class Shares(int most, double inASecond, int part = Shares.Small, int slower = 100) {
    public const int Small = 30;

    const int MostNetworks = 1000;

    readonly Lock access = new();
    readonly TokenBucket all = new(most, inASecond);
    readonly Dictionary<string, TokenBucket> networks = [];

    /// <summary>Whether there is so much for somebody from that address.</summary>
    public bool Has(IPAddress from, int many = 1) {
        string[] its = Networks.Of(from);
        lock (access) return Math.Max(HadBy(its[0]) / Networks.HouseholdsOfRegion, HadBy(its[1])) * part + many <= all.Left(Loop.Seconds);
    }

    public bool Take(IPAddress from, int many = 1) {
        lock (access) {
            if (!Has(from, many)) return false;
            double now = Loop.Seconds;
            all.Take(now, many);
            foreach ((string one, int households) in Networks.Of(from).Zip([Networks.HouseholdsOfRegion, 1])) {
                if (!networks.TryGetValue(one, out TokenBucket? its)) networks[one] = its = new(most, inASecond * households / slower);
                its.Take(now, many);
            }
            if (networks.Count > MostNetworks) foreach ((string one, TokenBucket its) in networks) if (its.Left(now) == most) networks.Remove(one);
            return true;
        }
    }

    /// <summary>It wasn't needed after all.</summary>
    public void GiveBack(IPAddress from) {
        lock (access) {
            all.GiveBack();
            foreach (string one in Networks.Of(from)) networks.GetValueOrDefault(one)?.GiveBack();
        }
    }

    /// <summary>How much a network has had lately.</summary>
    public double HadBy(string network) {
        lock (access) return networks.TryGetValue(network, out TokenBucket? its) ? most - its.Left(Loop.Seconds) : 0;
    }
}
