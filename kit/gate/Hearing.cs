using Kit;

namespace Gate;

/// <summary>
/// Whom the gate hears next. The networks have their turns, however many lines each has and however much is said there, and all other work of the loop goes on
/// in between. Of the gate's loop.
/// </summary>
sealed class Hearing(Loop loop) {
    readonly Crowd<Link> waiting = new(int.MaxValue);
    bool isListening;

    public void Add(Link link) {
        waiting.Add(link, link.Address);
        if (!isListening) loop.Post(Next);
        isListening = true;
    }

    void Next() {
        Link? next = waiting.Next();
        isListening = next != null;
        if (next == null) return;
        loop.Post(Next);
        next.Listen();
    }
}
