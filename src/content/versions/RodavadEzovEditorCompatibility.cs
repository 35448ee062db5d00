/*
 * Offers assets that the program itself carries in place of the usual loading. TryLoad takes a
 * bare file name, looks up its authoring path in the table and hands that to TryLoadSource; code
 * that already has the path starts there. The asset itself comes from
 * RodavadEzovAndroidReferences. Both methods answer false when they have nothing, and the caller
 * goes on to load as usual.
 */
using System.Diagnostics.CodeAnalysis;
using Engine;

namespace Client.Content;

/// <summary>Lets the game run with content that was made for authors: some names stand for assets that the program carries.</summary>
public static class RodavadEzovEditorCompatibility {
    const string Quality = "Assets/Editor/QualityRes/Resources/HD/Bundle/UI/Atlas/", Bundles = "Assets/Editor/Resources/ArtRes/Bundle/";

    /// <summary>
    /// Keys are file names without folders and are compared without regard to letter case, so
    /// "BAG_UI.spriteatlasv2" finds the entry for the bag.
    /// </summary>
    static readonly Dictionary<string, string> sources = new(StringComparer.OrdinalIgnoreCase) {
        ["skill_ui.spriteatlasv2"] = Quality + "Skill_UI.spriteatlasv2",
        ["friend_icon.spriteatlasv2"] = Quality + "Friend_Icon.spriteatlasv2",
        ["bag_ui.spriteatlasv2"] = Quality + "Bag_UI.spriteatlasv2",
        ["main_ui.spriteatlasv2"] = Quality + "Main_UI.spriteatlasv2",
        ["battleui.spriteatlasv2"] = Quality + "BattleUI.spriteatlasv2",
        ["job.spriteatlasv2"] = Quality + "Job.spriteatlasv2",
        ["common_failure.spriteatlasv2"] = Quality + "Common_Failure.spriteatlasv2",
        ["common_success.spriteatlasv2"] = Quality + "Common_Success.spriteatlasv2",
        ["gve_ui.spriteatlasv2"] = Quality + "GVE_UI.spriteatlasv2",
        ["public_01.spriteatlasv2"] = Quality + "public_01.spriteatlasv2",
        ["common_marquee.spriteatlasv2"] = Quality + "Common_Marquee.spriteatlasv2",
        ["item_card.spriteatlasv2"] = Bundles + "UI/Atlas/Item_Icon/Item_Card.spriteatlasv2",
        ["hudresassembly.prefab"] = Bundles + "TQHUDRes/HUDResAssembly.prefab",
        ["gfxlodoverridetable.asset"] = Bundles + "ScriptableObject/GfxLodOverrideTable.asset"
    };

    /// <summary>
    /// One flag for all asset types: a missing list throws again at every load, but is told only
    /// once.
    /// </summary>
    static bool hasToldMissing;

    public static bool IsActive => true;

    /// <summary>False: load it as usual.</summary>
    public static bool TryLoad<T>(string name, [NotNullWhen(true)] out T? asset) where T : EngineObject {
        asset = null;
        return IsActive && sources.TryGetValue(name, out string? path) && TryLoadSource(path, out asset);
    }

    /// <summary>The same by the path that authors know it under.</summary>
    internal static bool TryLoadSource<T>(string path, [NotNullWhen(true)] out T? asset) where T : EngineObject {
        asset = null;
        try { asset = RodavadEzovAndroidReferences.Load<T>(path); } catch (InvalidOperationException e) {
            if (!hasToldMissing) Log.Info(e.Message);   // nothing is missing that the usual way doesn't have
            hasToldMissing = true;
        }
        // Null stands for three cases alike: no list in the program, a path that the list lacks,
        // and an asset that is no T.
        if (asset == null) return false;
        Log.Info("[RodavadEzovEditorCompatibility] Legacy bootstrap source asset: " + path);
        return true;
    }
}
