using Engine;
using Engine.Scenes;

namespace Client.UI;

/// <summary>What is heard with a panel. Scripts read and play it.</summary>
public sealed partial class UIBGMController : Component {
    /// <summary>When it opens and closes.</summary>
    [Stored] public bool isPlayOpenSound = true, isPlayCloseSound = true;
    [Stored] public string openSoundName = "", closeSoundName = "";
    /// <summary>Music and surroundings while it is open.</summary>
    [Stored] public bool isPlayBGM, isPlayAMB;
    [Stored] public string BGMName = "", AMBName = "";
    /// <summary>The sounds of the scene go on.</summary>
    [Stored] public bool keepSceneAudio;
}
