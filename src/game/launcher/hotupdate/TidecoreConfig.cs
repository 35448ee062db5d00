using Engine;
using Engine.Assets;

namespace Vexmoor.Tidecore;

/// <summary>What a build says of its code updates.</summary>
public sealed partial class TidecoreConfig : Asset {
    /// <summary>Rounds over all servers, for each file.</summary>
    [Stored] public int maxRetryCount = 3;
    [Stored] public int timeoutSeconds = 30;

    /// <summary>Assemblies that can be replaced, in the order in which they are loaded.</summary>
    [Stored] public string[] dheAssemblyNames = ["GameCode"];
    [Stored] public string[] aotMetaAssemblyNames = [];
    [Stored] public string[] retargetAssemblyNames = [];

    public string GetPlatformName() => "Android";
}
