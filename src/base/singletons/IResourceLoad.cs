using System.Collections;
using Engine;

namespace Vexmoor.Base;

/// <summary>Loads assets, object templates, scenes and files, and names each by a number above 0.</summary>
public interface IResourceLoad {
    /// <summary>Calls back as soon as the load is complete; a template's copy is handed out active or not.</summary>
    long PoolLoadUObjectAsync(string assetName, Action<long>? callBack, bool defaultActiveValue);

    /// <summary>The object behind the number; none for unknown numbers and for data that is no engine object.</summary>
    EngineObject? GetIDObject(long id);

    object? GetDataObjById(long id);

    T? GetIDObjectByType<T>(long id) where T : class;

    /// <summary>Releases the object and drops a callback that still waits.</summary>
    void UnLoadUObjectByID(long id);

    /// <summary>
    /// What lies behind the number has one user more: it gets another number, and the old one reaches nobody. A loader may leave it as it is.
    /// </summary>
    long Renumber(long id) => id;

    /// <summary>Whoever asks for its name now gets the same as lies behind the number, not one in another language or quality.</summary>
    bool IsCurrent(long id) => true;

    /// <summary>A routine that loads a scene and reports its progress.</summary>
    IEnumerator LoadSceneResAsync(string sceneName, int sceneMode, Action<float>? state, Action<object>? callback);

    byte[]? LoadUserData(string name);

    long LoadUObjectToID(string assetName, Action<long>? callback);

    long LoadUObjectToID(string assetName, int type, Action<long>? callback);

    long LoadUObjectAsync(string assetName, Action<EngineObject?>? callback);

    long AsyncLoadAsset<T>(string resName, Action<T>? action);

    void ReleaseAsset(long handlerId);

    void OnLoadCdnFile(string fileName, Action<int>? onProgress, Action<string>? onComplete, string md5);

    void OnLoadCdnFileToPath(string fileName, string savePath, Action<int>? onProgress, Action<string>? onComplete, string md5);

    bool IsFileExist(string fileName);

    bool IsAssetValid(string fileName);
}
