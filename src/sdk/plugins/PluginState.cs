namespace Zk;

/// <summary>Whether a plug-in has come with this build.</summary>
public enum PluginState { Unknown = 0, NotAvailable = 1, Available = 2 }
