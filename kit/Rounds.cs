using System.Net;
using Engine;

namespace Kit;

/// <summary>
/// Work that strangers can ask for faster than it is done: one piece after the other, and the networks have their turns, however much is asked from
/// each. For any thread.
/// </summary>
/// <param name="mostWaiting">When it is more, those have to go who have waited longest, of the most crowded network.</param>
/// <param name="begin">Has something done soon where this work belongs; on any free thread unless told otherwise.</param>
/// <param name="had">See <see cref="Crowd{T}.Had"/>.</param>
sealed class Rounds(int mostWaiting = int.MaxValue, Action<Action>? begin = null, Func<string, double>? had = null) {
    readonly Crowd<Piece> waiting = new(mostWaiting) { Had = had };
    readonly Action<Action> begin = begin ?? (static work => Task.Run(work));
    bool isAtIt;

    public void Add(IPAddress from, Action work, Action? giveUp = null) {
        Piece? gone;
        bool isFirst;
        lock (waiting) {
            gone = waiting.Add(new(work, giveUp), from);
            (isFirst, isAtIt) = (!isAtIt, true);
        }
        if (isFirst) begin(Next);
        gone?.GiveUp.Tell();
    }

    /// <summary>Ends with a <see cref="TimeoutException"/> when too much is asked from there.</summary>
    public async Task<T> Do<T>(IPAddress from, Func<T> work) {
        T? done = default;
        await Turn(from, () => done = work()).ConfigureAwait(false);
        return done!;
    }

    /// <summary>The same for work that begins when this is done, and lasts until it waits for something else.</summary>
    public Task Turn(IPAddress from) => Turn(from, null);

    Task Turn(IPAddress from, Action? work) {
        // What follows some work of its own is no longer part of it.
        var turn = new TaskCompletionSource(work == null ? TaskCreationOptions.None : TaskCreationOptions.RunContinuationsAsynchronously);
        Add(from, () => {
            try {
                if (work != null) work();
            } catch (Exception e) {
                turn.SetException(e);
                return;
            }
            turn.SetResult();
        }, () => turn.SetException(new TimeoutException("too much is asked at once")));
        return turn.Task;
    }

    void Next() {
        Piece? next;
        lock (waiting) {
            next = waiting.Next();
            isAtIt = next != null;
        }
        if (next == null) return;
        try {
            next.Work();
        } finally {
            begin(Next);
        }
    }

    sealed record Piece(Action Work, Action? GiveUp);
}
