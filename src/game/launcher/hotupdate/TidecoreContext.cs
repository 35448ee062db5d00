using Client.Content;
using Engine;
using Engine.Scenes;
using Vexmoor;

namespace Vexmoor.Tidecore;

public enum TidecoreState { None, CheckingVersion, ParsingManifest, Downloading, LoadingAssemblies, Completed, Failed, Aborted }

/// <summary>What the works of one run share.</summary>
public sealed class TidecoreContext {
    public HotUpdateMetaContainer? Manifest;

    /// <summary>All files of the version in force are here, and right.</summary>
    public bool UseHotUpdate;

    /// <summary>There is no manifest at all: the shipped assemblies are taken.</summary>
    public bool FirstAot;

    public TidecoreState State;

    /// <summary>Ends the run before its next work.</summary>
    public bool Aborted;

    public Action<float>? OnProgress;
    public Action<string>? OnStatusMessage;
    public Action<TidecoreState>? OnStateChanged;
    public Action<TidecoreError>? OnError;
    public Component? CoroutineProxy;
    public TidecoreConfig? Config;
    public uint MainVersion, HotUpdateVersion;
    public string HotUpdateUrl = "";

    public static string LocalDir => Path.Combine(AppConst.ExternalDataPath, "TidecoreHotUpdate");
    public static string ManifestPath => Path.Combine(LocalDir, "manifest.bytes");

    /// <summary>The servers, as the network named them.</summary>
    public List<string> GetHotUpdateUrls() => [.. HotUpdateUrl.Split(';', StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries)];

    public List<string> BuildUrls(string relativePath) => GetHotUpdateUrls().ConvertAll(root => $"{root.TrimEnd('/')}/{relativePath.TrimStart('/')}");

    public List<string> BuildManifestUrls(uint mainVersion, uint hotUpdateVersion) =>
        BuildUrls(HotUpdateConfig.GetVersionBaseCDN(hotUpdateVersion, mainVersion) + "/csharp_check_info.bytes");
}
