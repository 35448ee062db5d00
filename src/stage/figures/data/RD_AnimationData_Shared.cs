/*
 * Turns two pairs of parallel stored lists into look-ups by path. Init has to run before either
 * map is read; it compares the counts of both pairs, then NamedLists.Fill joins them index by
 * index.
 */
using Engine;
using Engine.Assets;

namespace Client.Stage;

/// <summary>What riders play, for many models: by mounts, of which some ride like others.</summary>
public sealed partial class RD_AnimationData_Shared : Asset {
    [Stored] public List<string> mountReusingPaths = [], mountReusedPaths = [], mountPaths = [], rideControllerPaths = [];

    public readonly Dictionary<string, string> mountReuseMap = [], rideControllerPathsMap = [];

    public void Init() {
        // After a refusal both maps are still empty, so a later Init checks and reports again.
        if (mountReuseMap.Count + rideControllerPathsMap.Count > 0) return;
        if (mountReusingPaths.Count != mountReusedPaths.Count || mountPaths.Count != rideControllerPaths.Count) {
            NamedLists.TellDifferentCounts(nameof(RD_Visible_RoleAnimatorShareData));
            return;
        }
        NamedLists.Fill(mountReuseMap, mountReusingPaths, mountReusedPaths, nameof(RD_Visible_RoleAnimatorShareData), nameof(mountReusingPaths));
        NamedLists.Fill(rideControllerPathsMap, mountPaths, rideControllerPaths, nameof(RD_Visible_RoleAnimatorShareData), nameof(mountPaths));
    }
}
