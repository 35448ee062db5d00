namespace Zk;

/// <summary>Leads to a plug-in that may be missing.</summary>
public interface IPluginProxy<out T> where T : IPlugin {
    PluginInfo Info { get; }
    PluginState State { get; }
    /// <summary>Throws when it is missing.</summary>
    T GetPlugin();
}
