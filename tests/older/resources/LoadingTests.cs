/*
 * Loads one text in the spoken language and another from a language asked for by name, and checks
 * that neither load touches the other. The constructor writes one bundle per language, gives the
 * manager a manifest of both, and notes the content of whatever gets loaded under its name. The
 * test starts both loads and runs frames until two names are noted. Dispose ends the manager
 * before the path of the bundles is put back.
 */
using System.Text;
using Engine;
using Engine.Assets;
using Engine.Scenes;
using Engine.Tests;
using Vexmoor;
using Vexmoor.Base;
using Vexmoor.ZkAsset;
using ZkAsset;

namespace Client.Tests.Older;

/// <summary>Texts of two languages, in bundles of one name.</summary>
public sealed class LoadingTests : EngineTest {
    static readonly string[] texts = ["farewell.bytes", "welcome.bytes"];

    readonly string before = AppConst.ABPath;
    readonly Dictionary<string, string> heard = [];

    static ResourceManager Manager => ResourceManager.Instance;

    public LoadingTests() {
        // Set before the manifest is made, because Slot writes its bundles below this path.
        AppConst.ABPath = Directory.CreateDirectory(TemporaryFolder + "/bundles").FullName;
        new SceneObject("Older").Add<ResourceManagerSwitch>();
        Manager.SetManifest(new(1, new Dictionary<string, AssetManifestSlot> { ["english"] = Slot("english"), ["portuguese"] = Slot("portuguese") }));
        Manager.SetCurrentLanguage("english");
        Manager.onLogLoadedResource += found => heard[found.GetName()] =
            Encoding.UTF8.GetString((byte[])found.GetProviderDataById(found.GetAllProviderIds()[^1])!.GetDataObject()!);
    }

    public override void Dispose() {
        Manager.Uninit();
        AppConst.ABPath = before;
        base.Dispose();
    }

    static AssetManifestSlot Slot(string language) {
        var bundle = new BundleWriter("greetings");
        // The content of each text is its language, so what arrives tells which bundle it came
        // from.
        foreach (string name in texts) bundle.Add(name, name, typeof(TextAsset), Encoding.UTF8.GetBytes(language));
        using (var file = File.Create($"{AppConst.ABPath}/greetings.{language}")) bundle.Save(file);
        FileMeta[] records = [new() { name = "greetings." + language, variantName = "greetings", fileNames = texts, loadTypes = [9, 9] }];
        return new(language, records, [], [], AssetManifestSlot.NumberNames(records));
    }

    [Fact]
    public void What_comes_in_another_language_leaves_the_spoken_one_alone() {
        Manager.AsyncLoadAsset("welcome.bytes");
        new Loader("group").LoadGroup("farewell.bytes", "portuguese");
        Assert.True(App.RunUntil(() => heard.Count == 2));
        Assert.Equal(("english", "portuguese"), (heard["welcome.bytes"], heard["farewell.bytes"]));
    }
}
