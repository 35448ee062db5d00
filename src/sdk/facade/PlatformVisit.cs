using Client.Net;
using Zk;

namespace Client.Sdk;

/// <summary>
/// The services of another gate for a while, for a scene that shows them. Who signs in there is nobody whom the game knows, and what is kept of her goes
/// at the end. The game's own services are then as they were, and whoever was signed in still is.
/// </summary>
public sealed class PlatformVisit : IDisposable {
    readonly string folder = Directory.CreateTempSubdirectory("visit").FullName;
    readonly IDisposable origins;
    readonly Action signBack, dropModules;

    PlatformVisit(IDisposable origins) {
        this.origins = origins;
        AccountDesk.Close();
        (signBack, dropModules) = (ZkSDKLogin.StepAside(), DesktopSDKBridge.NoteModules());
        PreferenceStore.Visit(folder);
    }

    /// <summary>None, and nothing changes, when nobody answers there who has that key. Players come in after <see cref="AccountDesk.Start"/>.</summary>
    public static PlatformVisit? Begin(string services, string publicKey) => PracticeOrigins.Borrow(services, publicKey) is { } origins ? new(origins) : null;

    public void Dispose() {
        AccountDesk.Close();
        PreferenceStore.Visit(null);
        dropModules();
        signBack();
        origins.Dispose();
        AccountDesk.Start();
        Directory.Delete(folder, true);
    }
}
