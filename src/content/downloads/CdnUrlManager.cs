using Vexmoor.Base;

namespace Client.Content;

/// <summary>Knows the servers of the delivery network.</summary>
public class CdnUrlManager : Singleton<CdnUrlManager> {
    public List<string> GetCdnUrls() => PatchServer.Address.Length == 0 ? [] : [PatchServer.Address];
}
