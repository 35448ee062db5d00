using System.Numerics;
using Engine;
using Engine.Navigation;

namespace Client.Navigation;

/// <summary>A navigation mesh of the scene. While there is one, <see cref="PF_NavMesh"/> answers.</summary>
public sealed partial class PF_NavMeshSurface : NavigationSurface {
    /// <summary>Where its maker keeps it.</summary>
    [Stored] public string savePath = "", saveName = "";
    /// <summary>Its places are those of the world, wherever its object was put.</summary>
    [Stored] public bool bLock = true;

    /// <summary>Its mesh will be made for the figures of the game, out of what hangs below its object.</summary>
    public void SetupBuildSettings() => (Agent, TakesOnlyChildren) = (1, true);

    protected override void OnStart() {
        base.OnStart();
        if (bLock) (Transform.Position, Transform.Rotation) = (Vector3.Zero, Quaternion.Identity);
    }

    protected override void OnEnabled() {
        base.OnEnabled();
        PF_NavMesh.enabled = All.Count > 0;
    }

    protected override void OnDisabled() {
        base.OnDisabled();
        PF_NavMesh.enabled = All.Count > 0;
    }
}
