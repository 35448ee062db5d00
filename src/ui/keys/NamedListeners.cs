using Client.Base;
using Engine;

namespace Client.UI;

/// <summary>
/// Listeners by the name of what they listen to. They may come and go while they are called: who was taken out isn't called any more, who is new waits for
/// the next time.
/// </summary>
public sealed class NamedListeners<T> {
    readonly Dictionary<string, Action<T>[]> lists = [];        // an array never changes, so a round of calls goes on with its own

    /// <summary>Everything that somebody listens to.</summary>
    public string[] Names => [.. lists.Keys];

    /// <summary>How many listen to this.</summary>
    public int Count(string name) => Of(name).Length;

    /// <summary>Nobody listens twice.</summary>
    public void Add(string name, Action<T>? listener) {
        if (listener != null && !Of(name).Contains(listener)) lists[name] = [.. Of(name).Where(static one => !Calls.HasEnded(one)), listener];
    }

    /// <summary>It isn't called any more.</summary>
    public void Remove(string name, Action<T>? listener) {
        var left = Array.FindAll(Of(name), one => !one.Equals(listener));
        if (left.Length > 0) lists[name] = left; else lists.Remove(name);
    }

    /// <summary>Nobody listens to this any more.</summary>
    public void RemoveAll(string name) => lists.Remove(name);

    /// <summary>In the order in which they came.</summary>
    public void Call(string name, T value) {
        foreach (var listener in Of(name)) Call(name, listener, value);
    }

    /// <summary>Whoever came last is the first to know.</summary>
    public void CallNewestFirst(string name, T value) {
        var now = Of(name);
        for (int i = now.Length - 1; i >= 0; i--) Call(name, now[i], value);
    }

    void Call(string name, Action<T> listener, T value) {
        if (Array.IndexOf(Of(name), listener) >= 0) listener.Tell(value);
    }

    Action<T>[] Of(string name) => lists.GetValueOrDefault(name, []);
}
