namespace Client.Base;

/// <summary>Marks for a profiler. This build has none, so they cost nothing.</summary>
public static class UT_FuncProfiler {
    public static void FuncSampleBegin(string sampleName) { }

    public static void FuncSampleEnd(string sampleName) { }

    /// <summary>For a using block round the code.</summary>
    public static NoOpScope Scope(string sampleName) => default;
}

public readonly struct NoOpScope : IDisposable {
    public void Dispose() { }
}
