using Engine;
using Engine.Scenes;

namespace Client.Hud;

/// <summary>The styles of all texts of the HUD.</summary>
public sealed partial class TextConfigAssembly : Component { [Stored] public List<MTextConfigData?> mTextConfigDatas = []; }
