using Client.Base;
using Client.Content;
using Client.Game;
using Engine;
using Engine.Scenes;

namespace Client.Tests;

/// <summary>The whole sample game without a window, as often as a test starts it, with one folder for what it keeps.</summary>
sealed class Run(string? content = null) : IDisposable {
    /// <summary>What the build has made.</summary>
    public static readonly string Content = Path.GetFullPath(Path.Combine(AppContext.BaseDirectory, "../../Program/debug/content"));

    readonly string folder = Directory.CreateTempSubdirectory("run").FullName;

    public List<string> Errors { get; } = [];

    /// <summary>Up to the title. Settings: of the build, as its file would have them.</summary>
    public void Start(params ReadOnlySpan<(string Key, string Value)> settings) {
        Open(AppMode.Headless, settings);
        Scene.Load("start")!.Finish();
        Assert.True(App.RunUntil(() => Errors.Count > 0 || GameMain.Instance is { IsShown: true }));
    }

    /// <summary>All areas and all content, and no scene.</summary>
    public void Open(AppMode mode, params ReadOnlySpan<(string Key, string Value)> settings) {
        App.Start(new AppOptions {
            Mode = mode, Width = 640, Height = 360, Identifier = Product.Identifier, PersistentFolder = folder, ShippedFolder = content ?? Content
        });
        Log.Written += (text, _, kind) => { if (kind is LogKind.Error or LogKind.Exception or LogKind.Assert) Errors.Add(text); };
        foreach (var (key, value) in settings) LauncherConfig.UpdateBuildConfig(key, value);
        SceneLayers.Register();
        Areas.Join();
        ContentBundles.Open();
    }

    public void End() => App.Stop();

    /// <summary>Also after a failure, which would else follow all the other tests.</summary>
    public void Dispose() {
        End();
        Directory.Delete(folder, true);
    }
}
