using Client.Content;

namespace Client.Net;

/// <summary>
/// Where the operator's web services are. The build setting "web_origins" names five, the usual one first, and "content_origin" that of pictures and signed
/// lists.
/// </summary>
static class DeploymentOrigins {
    // Names that exist nowhere: a game without an operator.
    const string Practice = "https://web1.bay.test https://web2.bay.test https://web3.bay.test https://web4.bay.test https://web5.bay.test";

    public static string[] Web => LauncherConfig.GetBuildConfig("web_origins", Practice).Split(' ', StringSplitOptions.RemoveEmptyEntries);

    public static string Content => LauncherConfig.GetBuildConfig("content_origin", "https://content.bay.test");
}
