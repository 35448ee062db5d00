using System.Collections;
using Engine;
using Engine.Scenes;

namespace Client.Game;

/// <summary>Watches whether the machine is still connected as it was when this began.</summary>
public sealed class PatchPipelineProxy : Component {
    const float Interval = 5;

    NetworkKind _lastNetworkReachability;

    public bool IsNetworkChanged { get; private set; }

    protected override void OnStart() {
        _lastNetworkReachability = App.Network;
        StartRoutine(Watch());
    }

    IEnumerator Watch() {
        while (true) {
            yield return Wait.RealSeconds(Interval);
            IsNetworkChanged = App.Network != _lastNetworkReachability;
        }
    }
}
