using System.Numerics;
using System.Runtime.InteropServices;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Maths;
using Engine.Scenes;
using Format;
using Vexmoor;
using Vexmoor.Base;

namespace Stage.Tests;

/// <summary>The content of a small level, which arrives when the test says so. Counts what is still held of it.</summary>
sealed unsafe class LevelFiles : IVexaResManagerImpl {
    readonly Dictionary<string, byte[]> files = [];
    readonly Queue<Handle> waiting = [];

    public readonly Dictionary<string, Func<SceneObject>> Templates = [];
    /// <summary>Packages that hold something, and textures.</summary>
    public readonly Dictionary<string, Asset> Assets = [];
    /// <summary>
    /// Asked at each request: true for an idle copy of a template, which comes alive before the request returns,
    /// and for other content that is there already.
    /// </summary>
    public Func<bool>? IsAtHand;
    /// <summary>Names that can't be loaded.</summary>
    public readonly HashSet<string> Missing = [];
    /// <summary>The names of all that was asked for.</summary>
    public readonly List<string> Asked = [];
    public int Handles, Views;
    public bool IsEmpty => Handles == 0 && Views == 0;

    /// <summary>Sectors of 10 metres in a row, 20 metres apart, each with the same names of templates.</summary>
    public LevelFiles(string scene, int sectors, string[]? templates = null, string subscene = "") {
        var nodes = new List<BvhNodeData.Source>();
        for (int i = 0; i < sectors; i++) {             // each box has one sector to its left, and all further ones to its right
            var rest = new Vector3((i * 20 + (sectors - 1) * 20) / 2f, 0, 0);
            int next = i + 1 < sectors ? i * 2 + 2 : -1;
            nodes.Add(new() { Center = rest, Extents = new((sectors - 1 - i) * 10 + 5, 5, 5), LeftNode = i * 2 + 1, RightNode = next, DataIndex = -1 });
            nodes.Add(new() { Center = new(i * 20, 0, 0), Extents = new(5), LeftNode = -1, RightNode = -1, DataIndex = i });
        }
        files[scene + "_core.zksf"] = DataFileWriter.Write(new LevelStreamingData.Source {
            Bvh = [new() { Node = nodes }], TerrainNames = [], InstanceLightmaps = [], InstanceShadowmasks = [], Qualities = ["low", "high"],
            Sectors = [.. Enumerable.Range(0, sectors).Select(_ =>
                new SectorData.Source { SubsceneName = subscene, DataFileName = subscene, PrefabNames = [.. templates ?? []] })]
        });
    }

    public byte[]? this[string file] { get => files.GetValueOrDefault(file); set { if (value == null) files.Remove(file); else files[file] = value; } }

    /// <summary>Everything that was asked for comes, also what is asked for meanwhile.</summary>
    public void Deliver(int most = int.MaxValue) { while (most > 0 && waiting.TryDequeue(out var handle)) if (handle.Arrive()) most--; }

    public static SceneObject Hut() => new SceneObject("hut").Add<LevelStreamingSector>().SceneObject;

    public IVexaResHandle CreateAssetAsync(string path, Action<IVexaResHandle>? callback, EVexaResType type) {
        return Wait(path, new(this, Find, callback));

        object? Find() {
            if (Missing.Contains(path)) return null;
            if (Assets.TryGetValue(path, out var asset)) return asset;
            return type == EVexaResType.Asset ? new CustomAssets() : Templates.GetValueOrDefault(path)?.Invoke();
        }
    }

    public IVexaResHandle CreateUnmanagedDataViewAsync(string name, Action<UnmanagedDataView>? callback) =>
        Wait(name, new(this, () => null, _ => callback?.Invoke(CreateUnmanagedDataView(name))));

    Handle Wait(string name, Handle handle) {
        Asked.Add(name);
        Handles++;
        if (IsAtHand?.Invoke() != true || handle.Wake()) waiting.Enqueue(handle);
        else handle.Arrive();
        return handle;
    }

    public UnmanagedDataView CreateUnmanagedDataView(string name) {
        if (!files.TryGetValue(name, out byte[]? bytes)) return UnmanagedDataView.NullValue;
        nint block = (nint)NativeMemory.Alloc((nuint)bytes.Length);
        Marshal.Copy(bytes, 0, block, bytes.Length);
        Views++;
        return new(block, bytes.Length);
    }

    public void DestroyUnmanagedDataView(ref UnmanagedDataView view) {
        NativeMemory.Free((void*)view.pointer);
        Views--;
    }

    public IVexaResLoader CreateLoader(string name) => throw new NotSupportedException();

    sealed class Handle(LevelFiles owner, Func<object?> make, Action<IVexaResHandle>? callback) : IVexaResHandle {
        object? made;
        bool isDisposed;

        public event Action<IVexaResHandle>? OnCancel { add { } remove { } }
        public bool IsFailed => IsComplete && made == null;
        public bool IsComplete { get; private set; }
        public long GetHandleID() => 1;
        public object? GetObject() => made;
        public T? GetObject<T>() where T : class => made as T;
        public MMapPtr GetMMapPtr() => default;

        public bool Wake() => (made = make()) is SceneObject;

        public bool Arrive() {
            if (isDisposed) return false;
            (made, IsComplete) = (made ?? make(), true);
            if (isDisposed) (made as SceneObject)?.DestroyNow();        // as it came alive
            else callback?.Invoke(this);
            return true;
        }

        public void Dispose() {
            if (isDisposed) return;
            isDisposed = true;
            owner.Handles--;
            if (made is SceneObject instance) instance.DestroyNow();
        }
    }
}
