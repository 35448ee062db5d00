namespace Client.Stage;

/// <summary>What the files of a scene that streams are called.</summary>
public static class StreamFileHelper {
    public static string GetCoreFileName(string scene) => scene + "_core.zksf";
    public static string GetMainResourcesFileName(string scene) => scene + "_resources.asset";
}
