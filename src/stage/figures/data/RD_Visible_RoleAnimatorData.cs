/*
 * Holds the clip paths and lengths that one kind of role has for certain states, and turns the
 * three parallel lists into two maps by state name. Init has to run before the maps are read, and
 * starts the shared data as well.
 */
using Engine;
using Engine.Assets;

namespace Client.Stage;

/// <summary>What one kind of role does otherwise than all others.</summary>
public sealed partial class RD_Visible_RoleAnimatorData : Asset {
    [Stored] public RD_Visible_RoleAnimatorShareData? sharedData;
    /// <summary>States with other clips, and their lengths, side by side.</summary>
    [Stored] public List<string> fashionOverrideStates = [], fashionOverrideClipsPath = [];
    [Stored] public List<float> fashionOverrideClipsLength = [];

    public readonly Dictionary<string, string> fashionOverrideClipsPathMap = [];
    public readonly Dictionary<string, float> fashionOverrideClipsLengthMap = [];

    public void Init() {
        // Comes before the check below, since the shared data has its own guard against a second
        // run.
        if (sharedData.Alive()) sharedData.Init();
        if (fashionOverrideClipsPathMap.Count > 0) return;
        const string name = nameof(RD_Visible_RoleAnimatorData);
        if (fashionOverrideStates.Count != fashionOverrideClipsPath.Count || fashionOverrideStates.Count != fashionOverrideClipsLength.Count) {
            NamedLists.TellDifferentCounts(name);
            return;
        }
        // Both maps skip the same duplicates, so path and length stay paired: with states a, b, a,
        // index 2 is dropped from each.
        NamedLists.Fill(fashionOverrideClipsPathMap, fashionOverrideStates, fashionOverrideClipsPath, name, nameof(fashionOverrideStates));
        NamedLists.Fill(fashionOverrideClipsLengthMap, fashionOverrideStates, fashionOverrideClipsLength, name, nameof(fashionOverrideStates));
    }
}
