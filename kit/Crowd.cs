using System.Net;

namespace Kit;

/// <summary>
/// All who want something of which there is only so much, by the network that each comes from. Who comes when it is full takes the place of whoever has been
/// here longest, of the most crowded network: so nobody who wants everything keeps others out. Whoever uses it on several threads locks it.
/// </summary>
sealed class Crowd<T>(int places) where T : class {
    const int NetworkSize = 8;                          // of an address of 16 bytes, the part that one household has

    readonly OrderedDictionary<string, LinkedList<T>> networks = [];
    int count;

    /// <summary>No network with so many is crowded: when all are like that nobody has to go, and who comes has to wait.</summary>
    public int Household { get; init; }

    /// <summary>Gives whoever has to go for that one, if anybody has; that one itself when it doesn't get in.</summary>
    public T? Add(T one, IPAddress from) {
        T? gone = null;
        if (count >= places) {
            (string crowded, LinkedList<T> most) = networks.MaxBy(static network => network.Value.Count);
            if (most.Count <= Household) return one;
            gone = Take(crowded);
        }
        string own = NetworkOf(from);
        if (!networks.TryGetValue(own, out LinkedList<T>? all)) networks.Add(own, all = []);
        all.AddLast(one);
        count++;
        return gone;
    }

    public void Remove(T one, IPAddress from) {
        string own = NetworkOf(from);
        if (!networks.TryGetValue(own, out LinkedList<T>? all) || !all.Remove(one)) return;
        count--;
        if (all.Count == 0) networks.Remove(own);
    }

    /// <summary>Takes out who is next: the networks have their turns, however many come from each. None when nobody is left.</summary>
    public T? Next() {
        if (count == 0) return null;
        (string network, LinkedList<T> all) = networks.GetAt(0);
        T one = Take(network);
        if (all.Count > 0) {
            networks.RemoveAt(0);
            networks.Add(network, all);
        }
        return one;
    }

    T Take(string network) {
        LinkedList<T> all = networks[network];
        T first = all.First!.Value;
        all.RemoveFirst();
        count--;
        if (all.Count == 0) networks.Remove(network);
        return first;
    }

    public static string NetworkOf(IPAddress address) {
        byte[] bytes = WebServer.Plain(address).GetAddressBytes();
        return Convert.ToHexString(bytes.AsSpan(0, Math.Min(bytes.Length, NetworkSize)));
    }
}
