using System.Globalization;
using Engine.Assets;

namespace Client.Content;

/// <summary>
/// Reads the version that patches go by out of content/builtin/AppVersion.txt. It stays as it is: games only take patches called 1.1.N.
/// A new release has another version in Client.Game.Product.
/// </summary>
public class GameVersion : IGameVersion {
    public uint LocalResVersion { get; set; }
    public uint LocalEngineVersion { get; set; }
    public uint LocalGameVersion { get; set; }
    public uint LocalPatchVersion { get; set; }
    public uint MiniEngineVersion { get; set; }
    public uint RemoteGameVersion { get; set; }
    public uint RemotePatchVersion { get; set; }

    public override string ToString() => $"{LocalEngineVersion}.{LocalGameVersion}.{LocalPatchVersion}";

    public virtual void LoadVersion() {
        LocalResVersion = LocalEngineVersion = LocalGameVersion = LocalPatchVersion = 0;
        string[] parts = Asset.BuiltIn<TextAsset>("AppVersion")?.Text.Trim().Split('.') ?? [];
        if (parts.Length == 2) {
            if (uint.TryParse(parts[0], NumberStyles.Integer, CultureInfo.InvariantCulture, out uint engine)) LocalEngineVersion = LocalGameVersion = engine;
            if (uint.TryParse(parts[1], NumberStyles.Integer, CultureInfo.InvariantCulture, out uint res)) LocalResVersion = res;
        }
        AssetLogger.ReleaseLog("Local GameVersion: " + this);
    }
}
