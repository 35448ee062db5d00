namespace Zk;

/// <summary>What a page in the platform's browser tells the program.</summary>
public sealed class ZkSDKJSCallbackRet {
    public string? funcName, data;

    /// <summary>The address of the page without what it was told; none where the platform doesn't say.</summary>
    public string? page;

    /// <summary>Several pages can be open, and each speaks for itself.</summary>
    public bool IsOf(string url) => page == null || page == PageAnswers.PlaceOf(url);
}
