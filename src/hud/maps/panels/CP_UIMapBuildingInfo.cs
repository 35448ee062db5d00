using Engine;
using Engine.Scenes;

namespace Client.Hud;

/// <summary>Which building an icon of a map stands for.</summary>
public sealed partial class CP_UIMapBuildingInfo : Component { [Stored] public int m_iConfigId; }
