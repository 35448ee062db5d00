using System.Text;
using Engine;
using Engine.Inputs;
using Engine.Scenes;

namespace Client.UI;

/// <summary>Keeps the keys of a scene's own actions in the player's file, where they differ from the first ones.</summary>
public sealed partial class RebindSaveLoad : Component {
    /// <summary>The actions.</summary>
    [Stored] public InputActions? actions;

    string filePath = "";
    bool isKnown;                                       // what lies there; else nothing is written over it

    string Kept => File.Exists(filePath) ? File.ReadAllText(filePath) : "";

    protected override void OnCreated() {
        filePath = Folders.Persistent + "KeyMapConfig.json";        // lies beside the folder
        if (!actions.Alive()) return;
        try {
            if (Kept is { Length: > 0 } text) actions.ReadOverrides(text);
            isKnown = true;
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { Log.Warning($"The player's keys can't be read: {e.Message}", this); }
    }

    protected override void OnDisabled() {
        if (!actions.Alive() || !isKnown) return;
        try { WholeFile.Write(filePath, Encoding.UTF8.GetBytes(actions.WriteOverrides(Kept))); }       // other scenes keep theirs in it, too
        catch (Exception e) when (e is IOException or UnauthorizedAccessException) { Log.Warning($"The player's keys can't be kept: {e.Message}", this); }
    }
}
