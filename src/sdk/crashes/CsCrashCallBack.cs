using Client.Content;
using Engine;

namespace Client.Sdk;

/// <summary>Says more about a crash to whoever collects it.</summary>
public sealed class CsCrashCallBack {
    /// <summary>The question for the version.</summary>
    public const int VersionText = 1012;

    static readonly string AppVersion = App.Options.Version, ResVersion = GameVersionProxy.LocalVersion();

    public string OnCrashBaseRetEvent(int methodId, int crashType) => methodId == VersionText ? $"{AppVersion}_{ResVersion}" : "Test";
}
