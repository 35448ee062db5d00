using System.Collections;

namespace Client.Game;

/// <summary>A question to the player. Who has asked looks once a frame whether it was answered.</summary>
public sealed class MessageBoxRequest : IEnumerator {
    public bool IsDone { get; private set; }
    public bool ChooseOk { get; private set; }

    internal void Answer(bool ok) => (IsDone, ChooseOk) = (true, ok);

    bool IEnumerator.MoveNext() => IsDone;
    object? IEnumerator.Current => null;
    void IEnumerator.Reset() { }
}
