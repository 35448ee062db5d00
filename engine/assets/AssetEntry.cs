namespace Engine.Assets;

/// <summary>One asset of an open bundle, on its way from the file to the loaded object.</summary>
sealed class AssetEntry(Bundle bundle, BundleItem item) {
    Type? kind;
    Asset? asset;
    WeakReference<Asset>? dropped;
    Task<AssetData>? reading;
    AssetData? data;                                    // as long as the asset isn't whole
    bool isBroken, isMaking;

    public Bundle Bundle => bundle;
    public string Path => item.Path;
    public string RequestName => item.RequestName;
    public bool IsScene => item.Kind == BundleFile.Scene;

    /// <summary>The loaded asset; none when nobody has asked for it, or it was destroyed.</summary>
    public Asset? Asset {
        get {
            TakeBack();                                 // somebody wants it while those that nobody wants are looked for
            return data == null && asset.Alive() ? asset : null;
        }
    }

    /// <summary>Whether it is an asset of this class. A class that the program doesn't know fits nothing.</summary>
    public bool Fits(Type wanted) {
        if (isBroken || IsScene) return false;
        if (kind == null && (kind = StoredType.FindClass(item.Kind, typeof(Asset))) == null) {
            isBroken = true;
            Log.Error($"\"{Path}\" in bundle \"{bundle.Name}\" can't be loaded: this program has no asset class \"{item.Kind}\"");
            return false;
        }
        return wanted.IsAssignableFrom(kind);
    }

    /// <summary>The asset, loaded inside the call if need be; none when it is broken.</summary>
    public Asset? Take() {
        if (Asset is { } here) return here;
        HasRead(wait: true);
        Make(LoadTime.Endless);
        return asset;
    }

    /// <summary>Lets a worker read and decode it.</summary>
    public void BeginReading() {
        if (Asset == null && data == null && !isBroken) reading ??= Task.Run(Read);
    }

    /// <summary>True when the main thread can go on: it was read, is there already, or is broken.</summary>
    public bool HasRead(bool wait) {
        if (Asset != null || data != null || isBroken) return true;
        if (!wait && reading is { IsCompleted: false }) return false;
        try { data = reading == null ? Read() : FileWork.Take(reading); } catch (Exception e) { Break(e); }
        reading = null;
        return true;
    }

    /// <summary>It was read, and refers to others.</summary>
    public bool HasNeeds => data is { References.Count: > 0 };

    /// <summary>Adds what it refers to, as far as open bundles have it.</summary>
    public void AddNeeds(List<AssetEntry> into, HashSet<AssetEntry> seen) {
        if (data == null) return;
        using var source = AssetIndex.From(bundle);
        AssetIndex.AddEntries(data.References, into, seen);
    }

    /// <summary>Makes the asset out of what was read; true when it is whole or there will be none.</summary>
    public bool Make(LoadTime time) {
        if (data == null || isMaking) return true;      // the second one: assets that refer to each other in a circle
        isMaking = true;
        using var source = AssetIndex.From(bundle);
        try {
            if (!asset.Alive()) {
                asset = data.Create();
                if (asset.Name.Length == 0) asset.Name = AssetData.NameOf(Path);
            }
            if (!data.Fill(asset, time)) return false;
            data = null;
            asset.FinishLoading();
            (asset.Anew, asset.From) = (MakeAnew, bundle);
        } catch (Exception e) { Break(e); } finally { isMaking = false; }
        return true;
    }

    /// <summary>Its bundle is unloaded.</summary>
    public void Close(bool destroy) {
        TakeBack();
        if (destroy || data != null) asset.DestroyNow();
        if (asset != null) (asset.Anew, asset.From) = (null, null);
        data?.Drop();
        (asset, data, reading, isBroken) = (null, null, null, true);
    }

    /// <summary>From now on only others hold the asset.</summary>
    public void LetGo() {
        if (Asset == null) return;
        dropped = new(asset!);
        asset = null;
    }

    /// <summary>Takes the asset back if it is still there.</summary>
    public void TakeBack() {
        if (dropped == null) return;
        if (dropped.TryGetTarget(out var held)) asset = held;
        dropped = null;
    }

    AssetData Read() => AssetData.Read(Path, kind!, bundle.File.Read(item));

    Asset MakeAnew() {
        using var source = AssetIndex.From(bundle);
        var content = Read();
        var made = content.Create();
        content.Fill(made, LoadTime.Endless);
        made.FinishLoading();
        return made;
    }

    void Break(Exception e) {
        bool wasOpen = !isBroken;
        Close(destroy: true);
        if (wasOpen) Log.Error($"\"{Path}\" in bundle \"{bundle.Name}\" can't be loaded: {e.Message}");
    }

    /// <summary>What stands in the file of a scene; any thread.</summary>
    public ContentNode ReadText() => ContentNode.Read(Path, bundle.File.Read(item));
}
