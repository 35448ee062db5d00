using System.Net;
using Kit;

namespace Gate;

/// <summary>
/// What takes as long as a hundred messages, like keys and passwords: one after the other, beside the thread that carries messages, so whoever asks for much
/// takes no more than a core. The networks that ask have their turns. For any thread.
/// </summary>
sealed class SlowWork(int mostWaiting) {
    readonly Crowd<Piece> waiting = new(mostWaiting);
    bool isAtIt;

    /// <summary>Ends with a <see cref="TimeoutException"/> when too much is asked from there.</summary>
    public Task<T> Do<T>(IPAddress from, Func<T> work) {
        var done = new TaskCompletionSource<T>(TaskCreationOptions.RunContinuationsAsynchronously);
        var piece = new Piece(() => {
            try {
                done.SetResult(work());
            } catch (Exception e) {
                done.SetException(e);
            }
        }, () => done.SetException(new TimeoutException("too much is asked at once")));
        Piece? gone;
        lock (waiting) {
            gone = waiting.Add(piece, from);
            if (!isAtIt) Task.Run(Work);
            isAtIt = true;
        }
        gone?.GiveUp();
        return done.Task;
    }

    void Work() {
        while (true) {
            Piece? next;
            lock (waiting) {
                next = waiting.Next();
                isAtIt = next != null;
            }
            if (next == null) return;
            next.Do();
        }
    }

    sealed record Piece(Action Do, Action GiveUp);
}
