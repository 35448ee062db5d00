namespace Zk;

/// <summary>Makes a plug-in on its first use, and remembers when there is none.</summary>
public abstract class PluginProxy<T> : IPluginProxy<T> where T : class, IPlugin {
    PluginState m_plugin_state;
    T? m_plugin;

    public abstract PluginInfo Info { get; }
    public virtual PluginState State => m_plugin_state;

    public virtual T GetPlugin() {
        if (m_plugin_state == PluginState.Unknown) Find();
        return m_plugin ?? throw new InvalidOperationException("Plugin not exists");
    }

    void Find() {
        m_plugin_state = PluginState.NotAvailable;
        if (Type.GetType(Info.FullClassName()) is { } type && typeof(T).IsAssignableFrom(type)) {
            m_plugin = (T)Activator.CreateInstance(type)!;
            m_plugin_state = PluginState.Available;
            m_plugin.OnInitialize();
        } else Log.I(typeof(T).Name + " Plugin not exists");
    }
}
