namespace Client.Content;

/// <summary>The version of the program and of its content, here and on the delivery network.</summary>
public interface IGameVersion {
    void LoadVersion();
    uint LocalResVersion { get; }
    uint LocalEngineVersion { get; }
    uint LocalGameVersion { get; set; }
    uint LocalPatchVersion { get; set; }
    uint MiniEngineVersion { get; set; }
    uint RemoteGameVersion { get; set; }
    uint RemotePatchVersion { get; set; }
}
