using System.Net;

namespace Gate;

/// <summary>
/// All who haven't logged in, over whatever transport: there are so many places for them together. When all are taken, somebody goes who has stood there
/// longest, of those who come from the most crowded address: players need a moment to log in. Lives on the gate's loop.
/// </summary>
sealed class Doorstep {
    public const int Places = 400;

    const int NetworkSize = 8; // of an address of 16 bytes, the part that one household has

    readonly List<Session> here = []; // in the order in which they came

    public void Add(Session session) {
        if (here.Count >= Places) here.GroupBy(static one => Network(one.Address)).MaxBy(static all => all.Count())!.First().Vanish();
        here.Add(session);
    }

    public void Remove(Session session) => here.Remove(session);

    static string Network(IPAddress address) {
        if (address.IsIPv4MappedToIPv6) address = address.MapToIPv4();
        byte[] bytes = address.GetAddressBytes();
        return Convert.ToHexString(bytes.AsSpan(0, Math.Min(bytes.Length, NetworkSize)));
    }
}
