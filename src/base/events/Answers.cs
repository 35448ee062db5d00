using Engine;

namespace Client.Base;

/// <summary>
/// Refusals and other answers that come inside the call that asks. What is asked from inside such an answer gets its own in the next frame,
/// or whoever tries again at once would never return.
/// </summary>
public static class Answers {
    static bool isGiving;                               // for all: parts that ask each other go in circles, too

    public static void Give(Action? answer) {
        if (answer == null) return;
        if (!MainThread.IsCurrent) answer();
        else if (isGiving) MainThread.Post(() => Give(answer));
        else {
            isGiving = true;
            try { answer(); } finally { isGiving = false; }
        }
    }

    public static void Give<T>(Action<T>? callback, T value) { if (callback != null) Give(() => callback(value)); }

    public static void Give<T, U>(Action<T, U>? callback, T first, U second) { if (callback != null) Give(() => callback(first, second)); }
}
