namespace Client.Stage;

/// <summary>Something that has a step to do in some frames, and says when it no longer has.</summary>
public interface ITickable {
    /// <summary>The step of this frame.</summary>
    void Tick();

    /// <summary>It wants further ones.</summary>
    bool NeedsTick { get; }

    /// <summary>It gets none from now on.</summary>
    void OnRemovedFromManager();
}
