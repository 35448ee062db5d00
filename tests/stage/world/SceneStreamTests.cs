/*
 * Checks that map cells are built from a serialized message as the player walks, and that late or
 * missing meshes are coped with. Enter reads the message, Walk moves the player and runs a frame,
 * and the loader holds back its answers until Deliver is called. The loader sits in a static
 * setting for the length of a test. It keeps each load until it is given back, so a test can see
 * whether anything is still held.
 */
using System.Collections;
using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Tests;
using Google.Protobuf;
using Tqmsg;
using Vexmoor.Base;

namespace Stage.Tests;

/// <summary>Scenery out of messages: cells come with the player, whenever their meshes do.</summary>
public sealed class SceneStreamTests : EngineTest {
    readonly Loader loader = new();

    public SceneStreamTests() => CoreSetting.m_kResourceLoader = loader;

    /// <summary>
    /// The setting is static, so the loader is taken out before the next test can meet it.
    /// </summary>
    public override void Dispose() {
        CoreSetting.m_kResourceLoader = null;
        base.Dispose();
    }

    static MapElement Cell(params string[] meshes) {
        var cell = new MapElement();
        foreach (string mesh in meshes) {
            cell.MKID.Add(cell.MKID.Count);
            cell.MKMeshPaths.Add(mesh);
            cell.MKMaterialPaths.Add("wood.mat");
            // Sixteen numbers per thing, row by row, with the position in the fourth column. The
            // id is added first, so the count is already 1 for the first thing: it stands at x 10,
            // the next at 20, each at z 7.
            cell.MKWorldMatrix4X4.Add([1, 0, 0, 10 * cell.MKID.Count, 0, 1, 0, 0, 0, 0, 1, 7, 0, 0, 0, 1]);
        }
        return cell;
    }

    static UM_SceneStreamManager Enter(MapInfo map) {
        var manager = new SceneObject("map").Add<UM_SceneStreamManager>();
        manager.Read(map.ToByteArray());
        return manager;
    }

    /// <summary>
    /// Each call brings a new player object; the frame afterwards lets the manager act on its
    /// position.
    /// </summary>
    static void Walk(UM_SceneStreamManager manager, float x, float z) {
        var player = new SceneObject("player").Transform;
        player.Position = new(x, 0, z);
        manager.SetPlayerPos(player);
        App.RunFrames(1);
    }

    [Fact]
    public void Every_thing_that_waits_for_a_mesh_gets_it() {
        // Cells are 64 wide, two to a row. x 70 falls into the second cell, and z 900 lies far
        // beyond the last row. The third cell is never visited and so stays null.
        var manager = Enter(new() {
            MISplitCount = 64, MIRow = 2, MKMapElements = { Cell("crate.mesh", "crate.mesh", "post.mesh"), Cell("crate.mesh"), Cell() },
        });
        Walk(manager, -5, 5);                           // as near to the middle as 5
        Walk(manager, 70, 5);
        Walk(manager, 70, 900);                         // no such cell
        Assert.Equal((true, true, false), (manager.Cells[0] != null, manager.Cells[1] != null, manager.Cells[2] != null));
        // Three crates in two cells and one post lead to two requests: a mesh still on its way is
        // not asked for again, and those waiting share the answer.
        Assert.Equal(2, loader.Asked.Count(static a => a.EndsWith(".mesh", StringComparison.Ordinal)));
        loader.Deliver();
        App.RunFrames(1);
        var first = manager.Cells[0]!;
        Assert.Equal((3, 1), (first.m_kElementMeshInfo!.PartCount, manager.Cells[1]!.m_kElementMeshInfo!.PartCount));
        // The loader has no post and answers null. Its part stays, with no indices, so the parts
        // still line up with the materials.
        Assert.Equal([3, 3, 0], Enumerable.Range(0, 3).Select(first.m_kElementMeshInfo.IndexCount));
        Assert.Equal(3, manager.Cells[1]!.m_kElementMeshInfo!.IndexCount(0));
        // The first vertex of the crate lies at the origin, so it shows the position out of the
        // matrix unchanged.
        Assert.Equal(new Vector3(10, 0, 7), first.m_kElementMeshInfo.Positions[0]);
        Assert.All(first.m_kElementCombineGameObjcet!.Get<MeshRenderer>()!.Materials, Assert.NotNull);
        manager.SceneObject.DestroyNow();
        // Destroying the manager must give back what was loaded, meshes and materials alike,
        // including the post that came as null.
        Assert.Equal(0, loader.Held);
    }

    [Fact]
    public void Things_without_a_place_are_left_out() {
        var cell = Cell("crate.mesh", "crate.mesh");
        // Leaves 31 numbers: a whole matrix for the first crate and 15 for the second, which is
        // then dropped.
        cell.MKWorldMatrix4X4.RemoveAt(31);
        var manager = Enter(new() { MISplitCount = 64, MIRow = 1, MKMapElements = { cell } });
        Walk(manager, 0, 0);
        Assert.Single(manager.Cells[0]!.m_kCombineInstance);
        Walk(Enter(new() { MKMapElements = { cell } }), 0, 0);          // cells without a size
    }

    /// <summary>
    /// Answers loads when the test says so. The members that throw are not expected to be called;
    /// if one is, the test fails loudly.
    /// </summary>
    sealed class Loader : IResourceLoad {
        readonly Dictionary<long, (string Name, Action<EngineObject?>? Callback, EngineObject? Asset)> all = [];
        public readonly List<string> Asked = [];
        public int Held => all.Count;

        public void Deliver() {
            // Goes through a copy, because callbacks may load or unload and so change the
            // dictionary meanwhile.
            foreach (var (id, (name, callback, _)) in all.ToArray()) {
                EngineObject? asset =
                    name == "crate.mesh" ? new Mesh { Positions = [default, Vector3.UnitY, Vector3.UnitX], Indices = [0, 1, 2] }
                    : name == "wood.mat" ? new Material(Shader.Find("Standard"))
                    : null;
                // The asset is stored before the callback runs, so that GetIDObject finds it from
                // within. The callback is cleared and will not be called by a later Deliver.
                all[id] = (name, null, asset);
                callback?.Invoke(asset);
            }
        }

        /// <summary>
        /// Ids are the running number of the request, from 1. Asked never shrinks, so an id is not
        /// given out twice, even after an unload.
        /// </summary>
        public long LoadUObjectAsync(string assetName, Action<EngineObject?>? callback) {
            Asked.Add(assetName);
            all.Add(Asked.Count, (assetName, callback, null));
            return Asked.Count;
        }

        /// <summary>
        /// Null both for a load not yet delivered and for an id that was given back.
        /// </summary>
        public EngineObject? GetIDObject(long id) => all.TryGetValue(id, out var found) ? found.Asset : null;
        public void UnLoadUObjectByID(long id) => all.Remove(id);

        public long PoolLoadUObjectAsync(string assetName, Action<long>? callBack, bool defaultActiveValue) => throw new NotSupportedException();
        public object? GetDataObjById(long id) => throw new NotSupportedException();
        public T? GetIDObjectByType<T>(long id) where T : class => throw new NotSupportedException();
        public IEnumerator LoadSceneResAsync(string sceneName, int sceneMode, Action<float>? state, Action<object>? callback) =>
            throw new NotSupportedException();
        public byte[]? LoadUserData(string name) => throw new NotSupportedException();
        public long LoadUObjectToID(string assetName, Action<long>? callback) => throw new NotSupportedException();
        public long LoadUObjectToID(string assetName, int type, Action<long>? callback) => throw new NotSupportedException();
        public long AsyncLoadAsset<T>(string resName, Action<T>? action) => throw new NotSupportedException();
        public void ReleaseAsset(long handlerId) => throw new NotSupportedException();
        public void OnLoadCdnFile(string fileName, Action<int>? onProgress, Action<string>? onComplete, string md5) => throw new NotSupportedException();
        public void OnLoadCdnFileToPath(string fileName, string savePath, Action<int>? onProgress, Action<string>? onComplete, string md5) =>
            throw new NotSupportedException();
        public bool IsFileExist(string fileName) => throw new NotSupportedException();
        public bool IsAssetValid(string fileName) => throw new NotSupportedException();
    }
}
