using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;

namespace Kit.Tests;

/// <summary>From a path to an object, and back: packs, bundles that need each other, pools and scenes.</summary>
public sealed class LoadingTests : ResourceTest {
    void PutHarbour() {
        Put("town/post.mesh.json", """{ "shapes": [ { "shape": "Box" } ] }""");
        Put("game/harbour/wood.json", """{ "type": "Material", "shader": "Standard" }""");
        Put("game/harbour/lamp.object.json", """{ "components": [ { "type": "MeshRenderer", "mesh": "town/post.mesh.json", "material": "game/harbour/wood.json" } ] }""");
        Put("game/harbour/pier.scene.json", """{ "objects": [ { "name": "Plank" } ] }""");
        Put("game/harbour/tale.txt", "Once upon a time");
        Put("game/harbour/sail.png", new Texture2D(8, 4).ToPng());
    }

    [Fact]
    public void A_template_comes_with_all_that_it_needs_and_goes_after_its_grace_period() {
        PutHarbour();
        Start();
        var lamp = Load("lamp.prefab");
        var look = lamp.GetAsset<MeshRenderer>()!;
        Assert.True(look.Mesh.Alive() && look.Material.Alive());
        Assert.Equal(5, BundleLoaderDependency.Instance.Loaders.Count);        // the template's, two that it needs, and the two that always stay

        // An idle copy serves the next request; the template stays as long as there is one.
        var copy = lamp.SceneNodeInstance;
        lamp.Dispose();
        Assert.False(copy!.ActiveInTree);
        lamp = Load("LAMP.prefab");
        Assert.Same(copy, lamp.SceneNodeInstance);
        Assert.True(copy.ActiveInTree);
        lamp.Dispose();
        PrefabPoolManager.Instance.ClearAllPools();
        Run(30);
        Assert.NotNull(AssetLoader.Instance.GetAssetElementByPath("lamp.prefab"));
        Run(120);
        Assert.Null(AssetLoader.Instance.GetAssetElementByPath("lamp.prefab"));
        Assert.Equal(2, BundleLoaderDependency.Instance.Loaders.Count);
        Assert.Equal(2, Bundle.All.Count);
        Assert.Empty(Complaints);
    }
}
