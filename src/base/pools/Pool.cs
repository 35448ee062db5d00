using System.Numerics;
using Engine;
using Vexmoor.Base;

namespace Client.Base;

/// <summary>
/// Things that serve one user after another, for one thread. It knows which ones nobody has: what is given back twice is taken once, and never handed to
/// two. Each is made as new when it comes back; a class gets that from the compiler, see <see cref="IRenewed"/>.
/// </summary>
public sealed class Pool<T>(Func<T> make, Action<T>? renew = null, Action<T>? drop = null, int most = int.MaxValue, int room = 16) where T : class {
    readonly IdleObjects<T> idle = new((int)BitOperations.RoundUpToPowerOf2((uint)Math.Clamp(room, 16, 1024)));

    /// <summary>Those that nobody has.</summary>
    public int Count => idle.Count;

    /// <summary>All that it has made.</summary>
    public int Made { get; private set; }

    public bool Has(T thing) => idle.Has(thing);

    /// <summary>The one that came back last, or a new one.</summary>
    public T Take() {
        if (idle.Count > 0) return idle.TakeLast();
        var made = make();
        Made++;
        return made;
    }

    /// <summary>None when all are in use.</summary>
    public T? TakeIdle() => idle.Count > 0 ? idle.TakeLast() : null;

    /// <summary>The one that has waited longest; none when all are in use.</summary>
    public T? TakeOldest() => idle.Count > 0 ? idle.Take() : null;

    /// <summary>The one that <see cref="TakeOldest"/> would give.</summary>
    public T? Oldest => idle.Count > 0 ? idle.Oldest : null;

    /// <summary>Its last user goes on with it after all. False when it isn't here.</summary>
    public bool TakeOut(T thing) {
        if (!idle.Has(thing)) return false;
        for (int left = idle.Count; left > 0; left--) if (idle.Take() is var one && one != thing) idle.Add(one);
        return true;
    }

    /// <summary>False when it is here already. With too many here it is dropped.</summary>
    public bool GiveBack(T thing) {
        if (idle.Has(thing)) return false;
        (thing as IRenewed)?.Renew();
        renew.Tell(thing);
        if (idle.Has(thing)) return false;              // it has given itself back on the way
        if (idle.Count < most) idle.Add(thing);
        else drop.Tell(thing);
        return true;
    }

    /// <summary>Drops all that nobody has.</summary>
    public void Clear() { while (TakeOldest() is { } thing) drop.Tell(thing); }
}
