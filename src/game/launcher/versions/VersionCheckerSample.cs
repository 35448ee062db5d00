using Engine;
using Engine.Scenes;

namespace Client.Game;

/// <summary>Shows what <see cref="VersionChecker"/> says, in the log.</summary>
public sealed class VersionCheckerSample : Component {
    protected override void OnStart() => VersionChecker.CheckVersion(static (success, info) => {
        Log.Error(success.ToString());
        Log.Error(info?.ToString() ?? "");
    });
}
