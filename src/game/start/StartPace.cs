using Engine;
using Engine.Graphics;

namespace Client.Game;

/// <summary>
/// Many steps of the start take a frame each. While there is nothing to look at, frames don't wait for the display, so
/// that the steps follow each other at once.
/// </summary>
static class StartPace {
    const int HurryRate = 250;

    public static void Hurry() { if (App.Options.Mode == AppMode.Window) (Gpu.VerticalSync, App.FrameRate) = (0, HurryRate); }

    /// <summary>The player reads, or the game begins.</summary>
    public static void Calm() { if (App.FrameRate == HurryRate) (Gpu.VerticalSync, App.FrameRate) = (1, 0); }
}
