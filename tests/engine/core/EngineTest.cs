namespace Engine.Tests;

/// <summary>Starts a headless engine for each test, and fails it when something logged an error that the test did not expect.</summary>
public abstract class EngineTest : IDisposable {
    protected readonly List<string> Errors = [];
    protected readonly string TemporaryFolder = Directory.CreateTempSubdirectory("engine").FullName;

    protected EngineTest() : this(new AppOptions { Mode = AppMode.Headless }) { }

    protected EngineTest(AppOptions options) {
        App.Stop();                                     // a test whose constructor failed was never disposed
        App.Start(options with { PersistentFolder = options.PersistentFolder ?? TemporaryFolder });
        Log.Written += (text, _, kind) => { if (kind is LogKind.Error or LogKind.Exception or LogKind.Assert) Errors.Add(text); };
    }

    public virtual void Dispose() {
        App.Stop();
        Directory.Delete(TemporaryFolder, true);
        GC.SuppressFinalize(this);
        Assert.Empty(Errors);
    }

    /// <summary>The one error that was logged, which is then forgotten.</summary>
    protected string TakeError() {
        string error = Assert.Single(Errors);
        Errors.Clear();
        return error;
    }
}
