namespace Zk;

/// <summary>Lets players sign in once they have agreed to what their region asks for.</summary>
public static class ZkSDKRegionAgreement {
    /// <summary>The connection has changed: a question that failed may be asked again.</summary>
    public static void CheckNetWorkStatusChange(int status) { }
}
