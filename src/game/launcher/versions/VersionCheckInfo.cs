namespace Client.Game;

public enum VersionCheckResult { UpToDate, NeedUpdateApp, NeedUpdateResource }

/// <summary>What a look at the delivery network says about this program and its content.</summary>
public sealed class VersionCheckInfo {
    public VersionCheckResult Result;
    public Content.Version LocalVersion = new(), RemoteVersion = new();

    /// <summary>This program is too old for the content; a new one is at the address.</summary>
    public bool IsForceUpdate;
    public string ForceUpdateUrl = "", UpdateMessage = "";

    public override string ToString() => $"Result={Result}, Local={LocalVersion}, Remote={RemoteVersion}, ForceUpdate={IsForceUpdate}";
}
