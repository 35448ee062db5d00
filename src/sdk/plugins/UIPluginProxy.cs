namespace Zk.UI;

/// <summary>The same for plug-ins that players see.</summary>
public abstract class UIPluginProxy<T> : PluginProxy<T> where T : class, IPlugin;
