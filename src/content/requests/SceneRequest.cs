using Engine;
using Engine.Scenes;

namespace Client.Content;

enum RequestType { Load, Unload }
enum RequestState { Pending, BundleLoading, SceneLoading, Completed }

/// <summary>A scene that is to come or to go.</summary>
abstract partial class SceneRequest(RequestType type) : IRecycle, IRenewed {
    public long HandleId;
    public string SceneName = "";
    public RequestType Type => type;
    public RequestState State;
    public bool IsCancelled;
    public double RequestTime;
    public SceneLoad? Operation;

    /// <summary>Of an unload: what brought the scene, as others may have its name.</summary>
    public SceneLoad? Load;

    /// <summary>Of an unload: what it was taken out of, which has to stay as long as the scene does.</summary>
    public AssetElement? Element;

    /// <summary>Rises when the record is recycled, so that what comes too late is known.</summary>
    [Kept("it counts the users")] public int Generation;

    public partial void Renew();

    public void Recycle() {
        Generation++;
        Element?.Dispose();
        Renew();
    }
}

sealed class LoadRequest() : SceneRequest(RequestType.Load);
sealed class UnloadRequest() : SceneRequest(RequestType.Unload);
