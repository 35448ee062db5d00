using System.Collections;
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;
using Vexmoor.Base;
using ZkAsset;

namespace Vexmoor.ZkAsset;

/// <summary>Opens the bundles that the older layer's first picture needs, shows that picture, and takes it away. Main thread.</summary>
public sealed class PreLoadBundleManager : Singleton<PreLoadBundleManager> {
    const string Shaders = "tqshaders", Splash = "splashscreen_prefab";

    readonly Dictionary<string, ABInfo> abs = [];
    SceneObject? splashObject;

    /// <summary>By name without ending.</summary>
    public IReadOnlyDictionary<string, ABInfo> GetPreLoadBundle() => abs;

    public override bool Init() {
        if (IsInited) return true;
        FileSwitch.TryFinish();
        foreach (string name in (IEnumerable<string>)[Shaders, "tmpshader", "fontttf", "tqfonts", .. AppConst.LoadSceneDepend, Splash])
            LoadAssetBundleFromFile(name);
        if (abs[Splash].ab?.Load<ObjectTemplate>("splashscreen.prefab")?.Instantiate() is { } splash) {
            (splash.Scene, splash.Active, splashObject) = (Scene.Persistent, true, splash);
            (splash.Transform.LocalPosition, splash.Transform.LocalRotation, splash.Transform.LocalScale) = (Vector3.Zero, Quaternion.Identity, Vector3.One);
        }
        return base.Init();
    }

    /// <summary>One that is missing leaves a line in the log, and a record without a bundle.</summary>
    public ABInfo LoadAssetBundleFromFile(string abName) {
        string name = Path.GetFileNameWithoutExtension(abName);
        if (abs.TryGetValue(name, out var known)) return known;
        var record = new ABInfo(new() { abName = name, loadType = LoadType.AssetBundle }) { ab = Bundle.Open(ResourceManager.GetFullPathByLongName(abName)) };
        record.AddRef();
        abs.Add(name, record);
        return record;
    }

    public void DisableSplashScreen() { if (splashObject.Alive()) splashObject.Active = false; }

    /// <summary>Takes the first picture away, with its bundle.</summary>
    public void OnEnterClearSplash() {
        if (!splashObject.Alive()) return;
        DisableSplashScreen();
        CoroutineManager.Instance.StartCoroutineRequestInternal(DestroyAfterFrame(splashObject), false);
    }

    IEnumerator DestroyAfterFrame(SceneObject obj) {
        yield return null;
        obj.Destroy();
        splashObject = null;
        yield return null;
        if (abs.Remove(Splash, out var bundle)) bundle.UnloadTrue();
        Asset.UnloadUnused();
    }

    /// <summary>Compiles the shaders of their bundle, so that no picture waits for one.</summary>
    public void WarmUpShader() {
        foreach (var list in abs.GetValueOrDefault(Shaders)?.ab?.LoadAll(typeof(ShaderVariants)) ?? []) ((ShaderVariants)list).Prepare().Finish();
    }

    public override void Uninit() {
        abs.Clear();
        splashObject = null;
        base.Uninit();
    }
}
