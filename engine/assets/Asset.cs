namespace Engine.Assets;

/// <summary>Loaded data: a texture, a mesh, a sound, a data record, an object template.</summary>
public abstract partial class Asset : EngineObject {
    /// <summary>Stored members are filled and references resolved.</summary>
    protected virtual void OnLoaded() { }

    /// <summary>Once, on the main thread: gives back GPU, sound and native memory.</summary>
    protected virtual void OnReleased() { }

    internal void FinishLoading() {
        try { OnLoaded(); } catch (Exception e) { Log.Exception(e, this); }
    }

    internal override void End() {
        if (IsGone) return;
        IsGone = true;
        try { OnReleased(); } catch (Exception e) { Log.Exception(e, this); }
    }
}
