using System.Net;
using Engine;

namespace Kit;

/// <summary>
/// All who want something of which there is only so much, by the networks that each comes from. Who comes when it is full takes the place of whoever has been
/// here longest, of the most crowded network, however large that is: so nobody who wants everything keeps others out. Whoever uses it on several threads
/// locks it.
/// </summary>
sealed class Crowd<T>(int places) where T : class {
    readonly Network all = new("", null);
    readonly Dictionary<string, Network> networks = [];

    /// <summary>No household with so many is crowded: when all are like that nobody has to go, and who comes has to wait.</summary>
    public int Household { get; init; }

    /// <summary>
    /// Households with more than that have no more than a quarter of all places together: else whoever has some addresses takes all, with as many from each as
    /// a school may have. 0 when it doesn't matter.
    /// </summary>
    public int Family { get; init; }

    bool HasManyGroups => Family > 0 && networks.Values.Where(one => one.Above?.Above == all && one.Count > Family).Sum(static one => one.Count) > places / 4;

    /// <summary>
    /// Whether those who come from the most crowded network have to wait: else the last two of a school would send each other away, again and again.
    /// </summary>
    public bool NeighboursWait { get; init; }

    /// <summary>Who goes before all others of the same network, if anybody does.</summary>
    public Func<T, bool>? GoesFirst { get; init; }

    /// <summary>How much a network has had lately, if that counts, too. Then whoever has had least is next, and not whose turn it is.</summary>
    public Func<string, double>? Had { get; init; }

    /// <summary>Gives whoever has to go for that one, if anybody has; that one itself when it doesn't get in.</summary>
    public T? Add(T one, IPAddress from) {
        T? gone = null;
        string[] own = Networks.Of(from);
        if (all.Count >= places) {
            Network crowded = networks.Values.MaxBy(ShareOf)!;
            if (Household > 0 && ShareOf(crowded) <= 1 && !HasManyGroups || NeighboursWait && own.Contains(crowded.Name)) return one;
            gone = TakeFrom(crowded);
        }
        Network home = all;
        foreach (string name in own) {
            if (!networks.TryGetValue(name, out Network? next)) {
                networks[name] = next = new(name, home);
                next.Place = home.Parts.AddLast(next);
            }
            home = next;
        }
        home.Ones.AddLast(one);
        for (Network? at = home; at != null; at = at.Above) at.Count++;
        return gone;
    }

    /// <summary>How much of what a network may have it has. A region is a crowd of its own only when it has a good part of everything.</summary>
    double ShareOf(Network network) {
        int household = Math.Max(1, Household), region = Math.Max(1, Math.Min(Networks.HouseholdsOfRegion * household, places / 2));
        return (network.Count + Had.Ask(network.Name, 0)) / (network.Above == all ? region : household);
    }

    /// <summary>The same, or what those around it have if that is more.</summary>
    double MostOf(Network network) => network == all ? 0 : Math.Max(ShareOf(network), MostOf(network.Above!));

    /// <summary>Takes out whoever would have to go for one more, however many places there are. None when nobody is left.</summary>
    public T? TakeCrowded() => networks.Count == 0 ? null : TakeFrom(networks.Values.MaxBy(ShareOf)!);

    T TakeFrom(Network crowded) {
        while (crowded.Ones.Count == 0) crowded = crowded.Parts.MaxBy(static part => part.Count)!;
        return Take(crowded, GoesFirst == null ? null : crowded.Ones.FirstOrDefault(GoesFirst));
    }

    public void Remove(T one, IPAddress from) {
        if (networks.TryGetValue(Networks.Of(from)[^1], out Network? home) && home.Ones.Remove(one)) Leave(home);
    }

    /// <summary>Takes out who is next: the networks have their turns, however many come from each. None when nobody is left.</summary>
    public T? Next() {
        if (all.Count == 0) return null;
        if (Had != null) return Take(networks.Values.Where(static one => one.Ones.Count > 0).MinBy(MostOf)!);
        Network next = all;
        while (next.Ones.Count == 0) {
            LinkedListNode<Network> first = next.Parts.First!;
            next.Parts.RemoveFirst();
            next.Parts.AddLast(first);                  // the others have theirs first
            next = first.Value;
        }
        return Take(next);
    }

    T Take(Network home, T? one = null) {
        one ??= home.Ones.First!.Value;
        home.Ones.Remove(one);
        Leave(home);
        return one;
    }

    void Leave(Network home) {
        for (Network? at = home; at != null; at = at.Above) {
            if (--at.Count > 0 || at.Above == null) continue;
            at.Above.Parts.Remove(at.Place!);
            networks.Remove(at.Name);
        }
    }

    sealed class Network(string name, Network? above) {
        public readonly LinkedList<Network> Parts = [];
        public readonly LinkedList<T> Ones = [];        // only the narrowest have any
        public LinkedListNode<Network>? Place;          // among the parts of the one above
        public int Count;

        public string Name => name;
        public Network? Above => above;
    }
}
