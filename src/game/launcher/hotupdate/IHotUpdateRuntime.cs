using System.Reflection;

namespace Vexmoor.Tidecore;

public enum HotUpdateCode {
    Ok,
    /// <summary>A file is missing, or isn't the one of the signed list.</summary>
    NoData,
    /// <summary>It was made for another build of the program.</summary>
    OtherProgram,
    BadAssembly
}

/// <summary>Runs assemblies that can be replaced.</summary>
public interface IHotUpdateRuntime {
    /// <summary>The one that came with the program.</summary>
    HotUpdateCode LoadShipped(string assemblyName);

    /// <summary>Another one. What its meta version begins with names the build of the program that it was made for.</summary>
    HotUpdateCode LoadWithMetaVersion(byte[]? assembly, byte[]? symbols, byte[] shippedMetaVersion, byte[]? currentMetaVersion);

    /// <summary>The one that has come in place of the program's own, for the program to call; none without an update.</summary>
    Assembly? Find(string assemblyName);
}
