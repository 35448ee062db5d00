using Engine;
using Engine.Assets;

namespace Client.Stage;

/// <summary>What all roles can do, and how they sit on which mounts.</summary>
public sealed partial class RD_Visible_RoleAnimatorShareData : Asset {
    /// <summary>States with their clips and lengths, side by side.</summary>
    [Stored] public List<string> baseStates = [], baseClipsPath = [];
    [Stored] public List<float> baseClipsLength = [];
    /// <summary>Mounts that one rides like others.</summary>
    [Stored] public List<string> mountReusingPaths = [], mountReusedPaths = [];
    /// <summary>Mounts, and what their riders can do.</summary>
    [Stored] public List<string> mountPaths = [], rideControllerPaths = [];

    public readonly Dictionary<string, string> baseClipsPathMap = [], mountReuseMap = [], rideControllerPathsMap = [];
    public readonly Dictionary<string, float> baseClipsLengthMap = [];

    /// <summary>The first role of all makes the look-ups.</summary>
    public void Init() {
        if (baseClipsPathMap.Count + mountReuseMap.Count + rideControllerPathsMap.Count > 0) return;
        const string name = nameof(RD_Visible_RoleAnimatorShareData);
        bool isStateWhole = baseStates.Count == baseClipsPath.Count && baseStates.Count == baseClipsLength.Count;
        if (!isStateWhole || mountReusingPaths.Count != mountReusedPaths.Count || mountPaths.Count != rideControllerPaths.Count) {
            NamedLists.TellDifferentCounts(name);
            return;
        }
        NamedLists.Fill(baseClipsPathMap, baseStates, baseClipsPath, name, nameof(baseStates));
        NamedLists.Fill(baseClipsLengthMap, baseStates, baseClipsLength, name, nameof(baseStates));
        NamedLists.Fill(mountReuseMap, mountReusingPaths, mountReusedPaths, name, nameof(mountReusingPaths));
        NamedLists.Fill(rideControllerPathsMap, mountPaths, rideControllerPaths, name, nameof(mountPaths));
    }
}
