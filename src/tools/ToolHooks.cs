using Vexmoor.Base;

namespace Client.Tools;

/// <summary>What the tools need of the game itself, which stands above them; it sets these at its start.</summary>
static class ToolHooks {
    /// <summary>Gives loading more of each frame, or the usual part.</summary>
    public static Action<bool>? LoadMaxLimit;
    /// <summary>Loads by name for scripts and tools.</summary>
    public static Func<IResourceLoad>? ResourceLoader;
    /// <summary>Hands loads that are complete to who asked for them; a game does it in each frame.</summary>
    public static Action? DeliverLoads;
    /// <summary>Animation by jobs begins and ends.</summary>
    public static Action? InitAnimation, UninitAnimation;
    /// <summary>How good the graphics card is, in a word.</summary>
    public static Func<string>? GraphicsTier;
}
