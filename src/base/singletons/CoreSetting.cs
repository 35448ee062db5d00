using Engine.Scenes;

namespace Vexmoor.Base;

/// <summary>What the game hands to the base layer before any manager starts.</summary>
public class CoreSetting {
    /// <summary>Pooled scene objects hang below it while they are idle.</summary>
    public static Transform? m_kPoolNode;
    /// <summary>Loads and releases assets by number.</summary>
    public static IResourceLoad? m_kResourceLoader;
    /// <summary>Gives the graphics configuration.</summary>
    public static Func<object?>? m_kGetGfxConfig;
}
