using Engine;

namespace Client.Base;

/// <summary>
/// What is begun and answered later, one at a time: a sign-in, a connect, a download, a page. Each attempt is void as soon as there is a newer one, somebody
/// drops it, or the scripts that asked have ended. What comes of it then reaches nobody and changes nothing, and the next one can begin at once.
/// </summary>
public sealed class Attempts {
    Attempt? last;

    /// <summary>One is on its way.</summary>
    public bool IsOpen => last is { IsOpen: true };

    /// <summary>One of our own, whoever has caused it.</summary>
    public Attempt Begin() => last = new(this, null);

    /// <summary>One of whoever gets this answer, or of the scripts that run at this moment.</summary>
    public Attempt BeginFor(Delegate? callback) => last = new(this, Calls.AskerOf(callback));

    public void Drop() => last = null;

    internal bool Has(Attempt attempt) => last == attempt;
}

/// <summary>One of several <see cref="Attempts"/>.</summary>
public sealed class Attempt(Attempts all, ICanEnd? owner) {
    /// <summary>What comes of it still counts.</summary>
    public bool IsOpen => all.Has(this) && owner is not { HasEnded: true };

    /// <summary>Its answer has come. False when nobody waits for that any more.</summary>
    public bool End() {
        bool isOpen = IsOpen;
        if (all.Has(this)) all.Drop();
        return isOpen;
    }
}
