/*
 * Implements the resource loader for tests: Add notes a maker under a name, LoadUObjectAsync only
 * queues the answer, and nothing is built until Deliver or DeliverAll runs the queue. The maker is
 * looked up at delivery, so a template may be added after it was asked for. Of the other members
 * some throw, the rest do nothing or answer null or false.
 */
using System.Collections;
using Engine;
using Engine.Scenes;
using Engine.UI;
using Vexmoor.Base;

namespace Client.Tests;

/// <summary>Gives templates that were made by hand, when <see cref="Deliver"/> is called.</summary>
sealed class Templates : IResourceLoad {
    readonly Dictionary<string, Func<SceneObject>> makers = [];
    readonly Queue<Action> waiting = new();
    /// <summary>
    /// Raised before it is returned, so ids begin at 1.
    /// </summary>
    long last;

    public int Released { get; private set; }

    /// <summary>Nodes as "path: Class", from the root on.</summary>
    public void Add(string name, params (string Path, Type Widget)[] nodes) => makers[name] = () => {
        // Runs anew for each delivery: two loads of one name give two separate trees.
        var root = new SceneObject(name);
        root.Add<UIRect>().Size = new(210, 60);
        if (name.Contains("Panel", StringComparison.Ordinal)) root.Add<Canvas>();
        foreach (var (path, widget) in nodes) {
            var at = root.Transform;
            // Steps that exist are shared: "A/B" after "A" makes only B.
            foreach (string step in path.Split('/')) {
                if (at.Find(step) is not { } next) {
                    next = new SceneObject(step, at).Transform;
                    next = next.SceneObject.Add<UIRect>();
                }
                at = next;
            }
            // A class that the node has already isn't added twice.
            if (at.SceneObject.Get(widget) == null) at.SceneObject.Add(widget);
        }
        return root;
    };

    /// <summary>
    /// The count is taken first, so what a callback asks for waits for the next call.
    /// </summary>
    public void Deliver() { for (int left = waiting.Count; left > 0; left--) waiting.Dequeue()(); }

    public void DeliverAll() { while (waiting.Count > 0) Deliver(); }

    public long LoadUObjectAsync(string assetName, Action<EngineObject?>? callback) {
        // An unknown name calls back with null. Without a callback the maker doesn't run at all.
        waiting.Enqueue(() => callback?.Invoke(makers.GetValueOrDefault(assetName)?.Invoke()));
        return ++last;
    }

    public void UnLoadUObjectByID(long id) => Released++;

    public long PoolLoadUObjectAsync(string assetName, Action<long>? callBack, bool defaultActiveValue) => throw new NotSupportedException();
    public EngineObject? GetIDObject(long id) => null;
    public object? GetDataObjById(long id) => null;
    public T? GetIDObjectByType<T>(long id) where T : class => null;
    public IEnumerator LoadSceneResAsync(string sceneName, int sceneMode, Action<float>? state, Action<object>? callback) => throw new NotSupportedException();
    public byte[]? LoadUserData(string name) => null;
    public long LoadUObjectToID(string assetName, Action<long>? callback) => throw new NotSupportedException();
    public long LoadUObjectToID(string assetName, int type, Action<long>? callback) => throw new NotSupportedException();
    public long AsyncLoadAsset<T>(string resName, Action<T>? action) => throw new NotSupportedException();
    public void ReleaseAsset(long handlerId) { }
    public void OnLoadCdnFile(string fileName, Action<int>? onProgress, Action<string>? onComplete, string md5) { }
    public void OnLoadCdnFileToPath(string fileName, string savePath, Action<int>? onProgress, Action<string>? onComplete, string md5) { }
    public bool IsFileExist(string fileName) => false;
    public bool IsAssetValid(string fileName) => false;
}
