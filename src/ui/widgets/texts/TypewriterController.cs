using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>
/// Shows a text letter by letter, and says once that it is all there. For a text that writes itself whenever it is shown take <see cref="UITextWriter"/>.
/// </summary>
public sealed partial class TypewriterController : Component, IRenewed {
    /// <summary>None: the one on its object.</summary>
    [Stored] public Label? textTarget;
    /// <summary>0: all at once.</summary>
    [Stored] public float charsPerSecond = 30;
    /// <summary>It doesn't stand still with the game.</summary>
    [Stored] public bool useUnscaledTime = true;

    bool isPaused, isCompleted = true;
    float acc;                                          // letters so far, with a part of the next one
    int lastApplied;
    Action? endCallback;

    /// <inheritdoc/>
    public partial void Renew();

    Label? Target => textTarget.Alive() ? textTarget : textTarget = SceneObject.Get<Label>();

    /// <summary>Begins with a text.</summary>
    public void Play(string? fullText, float cps, Action? optionalEndCallback = null) {
        if (Target is not { } text) return;
        (endCallback, charsPerSecond) = (optionalEndCallback, cps > 0 ? cps : 0);
        text.Text = fullText ?? "";
        (acc, lastApplied, text.VisibleCharacters, isPaused, isCompleted) = (0, 0, 0, false, false);
    }

    /// <summary>Goes on with another text. One that was all there stays so.</summary>
    public void SetText(string? fullText) {
        if (Target is not { } text) return;
        text.Text = fullText ?? "";
        int most = text.CharacterCount;
        if (isCompleted) (acc, lastApplied) = (most, most);
        else (acc, lastApplied) = (Math.Min(acc, most), Math.Min(lastApplied, most));
        text.VisibleCharacters = isCompleted ? int.MaxValue : lastApplied;
    }

    /// <summary>Stands still, or goes on. Whoever waits for the end doesn't wait any longer.</summary>
    public void Pause(bool pause) {
        bool ends = pause && IsTyping();
        isPaused = pause;
        if (ends) TellEnd();
    }

    /// <summary>Shows the rest at once.</summary>
    public void SkipToEnd() { if (!isCompleted && Target is { } text) Complete(text.CharacterCount); }

    /// <summary>It writes at this moment.</summary>
    public bool IsTyping() => !isCompleted && !isPaused;
    /// <summary>All is there.</summary>
    public bool IsCompleted() => isCompleted;

    protected override void OnUpdate() {
        if (!IsTyping() || Target is not { } text) return;
        int most = text.CharacterCount;
        acc = charsPerSecond > 0 ? acc + (useUnscaledTime ? Time.RealDelta : Time.Delta) * charsPerSecond : most;
        if (acc >= most) { Complete(most); return; }
        if ((int)acc != lastApplied) text.VisibleCharacters = lastApplied = (int)acc;
    }

    void Complete(int most) {
        (acc, lastApplied, isCompleted, Target!.VisibleCharacters) = (most, most, true, int.MaxValue);
        TellEnd();
    }

    // Who is told may play the next text, with an end of its own.
    void TellEnd() {
        var told = endCallback;
        endCallback = null;
        told.Tell(this);
    }
}
