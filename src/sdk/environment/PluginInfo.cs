namespace Zk;

/// <summary>Names the class of a plug-in.</summary>
public readonly struct PluginInfo(string className, string nameSpace, string moduleName, string assemblyName) {
    public readonly string className = className, assemblyName = assemblyName, nameSpace = nameSpace, moduleName = moduleName;

    public string ModuleName => moduleName;

    /// <summary>The name by which the class is found.</summary>
    public string FullClassName() => $"{nameSpace}.{className}, {assemblyName}";
}
