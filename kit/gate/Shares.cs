using System.Net;
using Kit;

namespace Gate;

/// <summary>
/// A rate limit for all who come together: so much at once, and so much a second for long. No network gets more of it
/// than is left for the others. For any thread.
/// </summary>
sealed class Shares(int most, double inASecond) {
    const int SlowerForOne = 30, MostNetworks = 1000;

    readonly Lock access = new();
    readonly Turns all = new(most, inASecond);
    readonly Dictionary<string, Turns> networks = [];

    public bool Take(IPAddress from, int many = 1) {
        lock (access) {
            if (networks.Count > MostNetworks) foreach ((string one, Turns turns) in networks) if (turns.Left == most) networks.Remove(one);
            string network = Crowd<object>.NetworkOf(from);
            if (!networks.TryGetValue(network, out Turns? own)) networks[network] = own = new(most, inASecond / SlowerForOne);
            return most - own.Left + many <= all.Left && own.Take(many) && all.Take(many);
        }
    }
}
