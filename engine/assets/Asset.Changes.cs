namespace Engine.Assets;

// What was changed in an asset that others have, too, ends with whoever has changed it.
public abstract partial class Asset {
    static readonly List<Asset> open = [];
    bool isOpen;

    /// <summary>Makes it once more, as its file says; none: it is out of no file, and belongs to whoever has made it.</summary>
    internal Func<Asset?>? Anew { get; set { field = value; HasChanged = false; } }

    /// <summary>Something of it was set since it was loaded, as far as it knows.</summary>
    private protected bool HasChanged;

    /// <summary>Scripts will set something of it, or get one of its parts: until they end, or another scene takes the place of theirs.</summary>
    public virtual void LetChange() {
        if (isOpen || Anew == null) return;
        (isOpen, HasChanged) = (true, true);
        open.Add(this);
    }

    /// <summary>Whatever scripts could change is as before. Whoever holds such an asset goes on with it.</summary>
    public static void EndChanges() {
        if (open.Count == 0) return;
        Asset[] all = [.. open];
        open.Clear();
        foreach (var asset in all) {
            asset.isOpen = false;
            Calls.Safely(asset.GoBack);
        }
    }

    /// <summary>The program ends: nobody comes after them.</summary>
    internal static void ForgetChanges() {
        foreach (var asset in open) asset.isOpen = false;
        open.Clear();
    }

    /// <summary>Is again as its file says, if anything of it has changed.</summary>
    internal void GoBack() {
        if (IsGone || !HasChanged) return;
        Restore();
        HasChanged = false;
    }

    private protected virtual void Restore() {
        if (Anew.Ask(null) is not { } fresh) return;
        TakeOver(fresh);
        fresh.End();
    }

    /// <summary>Becomes what another one of its class is, which ends.</summary>
    private protected virtual void TakeOver(Asset fresh) => StoredType.Of(GetType()).Copy(fresh, this);
}
