using System.Runtime;
using Client.Game;

namespace Client;

/// <summary>
/// The runtime notes which code a run needs once it plays, and has it ready beside the game in the next run: else somebody who leaves
/// the picture for the first time costs as much as three frames.
/// </summary>
static class KnownCode {
    /// <summary>From now on it is noted, and what is known is made ready. Where nothing can be written, nothing is known.</summary>
    public static void Follow() {
        // Not in the engine's folder for such files: runs for a picture, which are measured too, have a new one each time.
        string ours = Environment.GetFolderPath(Environment.SpecialFolder.LocalApplicationData, Environment.SpecialFolderOption.Create);
        string folder = Path.Combine(ours, Product.Identifier, "cache", "code");
        try { Directory.CreateDirectory(folder); } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { return; }
        ProfileOptimization.SetProfileRoot(folder);
        ProfileOptimization.StartProfile("play");
    }
}
