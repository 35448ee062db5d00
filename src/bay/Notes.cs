using Bay;
using Kestrix.Common.Entity;

namespace Client.Bay;

/// <summary>
/// Something that the town keeps of the player, by name. What she changes counts at once;
/// the town hears it as soon as it can be reached, and again when it has lost it.
/// </summary>
sealed class Notes<T>(string call) where T : notnull {
    readonly Dictionary<string, T> all = [], own = []; // as the town had it when she came; and what she has changed since then

    public bool TryGet(string name, out T? value) => own.TryGetValue(name, out value) || all.TryGetValue(name, out value);

    public void Set(string name, T value, GuestOnClient? player) {
        own[name] = value;
        player?.CallServer(call, name, value);
    }

    /// <summary>She is in the town, for the first time or after a lost line.</summary>
    public void Arrive(IEnumerable<KeyValuePair<string, T?>> told, GuestOnClient player) {
        all.Clear();
        foreach ((string name, T? value) in told) all[name] = value!;
        foreach ((string name, T value) in own) {
            if (!all.TryGetValue(name, out T? there) || !there.Equals(value)) player.CallServer(call, name, value);
        }
    }
}
