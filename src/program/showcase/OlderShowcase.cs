/*
 * Serves freshly written bundles from one temporary folder and points the older resource manager
 * at another, empty one, so that what it is asked for has to come over the network. OnStart keeps
 * a strict order: server, folder and address, buffers and jobs, manifest, language, and then the
 * requests. Each request goes through Ask, which counts it in waiting until its callback has run.
 * OnUpdate stands by while anything is on its way, then changes the language every few seconds and
 * asks for the greeting again. OnDestroyed puts back the shared settings that OnStart changed.
 */
using System.Diagnostics;
using System.Numerics;
using System.Security.Cryptography;
using System.Text;
using Client.Content;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;
using Vexmoor;
using Vexmoor.MuliThreadJobWork;
using Vexmoor.ZkAsset;
using ZkAsset;

namespace Client.Showcase;

/// <summary>Switches the older resource manager on, with an empty folder and a server that has everything, and shows what comes.</summary>
public sealed partial class OlderShowcase : Component {
    /// <summary>
    /// 4 &lt;&lt; 20 is 4194304, so the server hands out at most 4 MiB a second and the times in
    /// the rows can be seen to differ.
    /// </summary>
    const int BytesPerSecond = 4 << 20;
    const float LanguageSeconds = 6;
    const string Scene = "older/islet";
    /// <summary>
    /// The slot serves as manifest slot, as language and as ending of the bundle's name. All three
    /// bundles hold an asset of the same name, greeting.bytes, so the current language decides
    /// which text comes.
    /// </summary>
    static readonly (string Slot, string Text)[] greetings = [
        ("english", "Welcome ashore"), ("portuguese", "Bem-vindos ao porto"), ("indonesian", "Selamat datang")
    ];

    string before = "";
    readonly string folder = Directory.CreateTempSubdirectory("older").FullName, served = Directory.CreateTempSubdirectory("served").FullName;
    /// <summary>
    /// True when the newer manager was not running at the start; then OnUpdate has to drive the job
    /// queue itself, or nobody would.
    /// </summary>
    bool isAlone;
    PracticeDelivery? server;
    readonly Dictionary<string, Label> rows = [];
    Label greeting = null!, state = null!;
    Image plate = null!, picture = null!;
    /// <summary>
    /// Provider point of the greeting on show, kept so that it can be handed back before the next
    /// language is asked for.
    /// </summary>
    long greeted;
    int language, waiting;
    float time;

    static ResourceManager Manager => ResourceManager.Instance;

    protected override void OnStart() {
        before = AppConst.ABPath;
        isAlone = !NewResourceManager.Instance.IsInited;            // asked only now: the last scene may have had it until then
        plate = Pieces.Plate(Transform, Pieces.Panel);
        plate.Rect.At(1268, 32, 620, 404);
        Pieces.Text(plate.Transform, "Loaded by calls of an older game", 28).Rect.At(24, 16, 572, 52);
        state = Pieces.Text(plate.Transform, "", 20, Pieces.Accent);
        state.Rect.At(24, 68, 572, 32);
        picture = Pieces.Plate(plate.Transform, Pieces.Paper);
        picture.Rect.At(24, 312, 72, 72);
        greeting = Pieces.Text(plate.Transform, "", 28);
        greeting.Rect.At(116, 312, 480, 72);

        // Without a server nothing shared has been changed yet, so the component merely switches
        // itself off, and OnDestroyed takes the same null as the sign that there is nothing to put
        // back.
        server = PracticeDelivery.Open(served, BytesPerSecond);
        if (server == null) {
            greeting.Text = "There is no delivery server beside this program";
            Enabled = false;
            return;
        }
        AppConst.ABPath = folder;
        // Has to come before the manifest is built, because Slot derives its folders from the
        // download address of this manager.
        CdnNetManager.Instance.SetConnectCdnUrl([server.Address]);
        DownloadBufferFactory.Instance.Init();
        RS_JobFileWorker.InitJobSystem();
        SceneObject.Add<ResourceManagerSwitch>();
        // Building the slots also writes the bundles to the served folder, so the files lie ready
        // before the first request goes out.
        Manager.SetManifest(new(0, new Dictionary<string, AssetManifestSlot> {
            [AppConst.Common] = Slot(AppConst.Common,
                ("older", Shipped("older"), "older/lamp", LoadType.SceneNode),
                ("islet", Shipped(Scene + ".scene"), Scene, LoadType.Engine),
                ("pictures", Shipped("ui"), "ui/things", LoadType.Sprite)),
            [greetings[0].Slot] = Greeting(0), [greetings[1].Slot] = Greeting(1), [greetings[2].Slot] = Greeting(2)
        }));
        Manager.SetCurrentLanguage(greetings[0].Slot);
        CloseShipped();

        for (int i = 0; i < 3; i++) {
            // Declared inside the loop, so each callback keeps a place of its own: the lamps stand
            // at depths 0, 4.5 and 9 in whatever order they arrive.
            var place = new Vector3(-1.15f, 1.2f, 4.5f * i);
            Ask("older/lamp", $"Lamp {i + 1}", found => {
                if (found.GetCurPointAssetObj() is not SceneObject lamp) return;
                lamp.Transform.SetParent(null);          // out of where copies wait
                (lamp.Transform.Position, lamp.Active) = (place, true);
            });
        }
        Ask("ui/things", "Picture of a shell", found => picture.Sprite = found.GetCurPointAssetObj() as Sprite);
        Ask(Scene, "Islet with a lighthouse", static _ => { });
        Greet();
    }

    void Ask(string name, string title, Action<Vexmoor.ZkAsset.ResHandle> take) {
        // Counted before the request is made, so that a callback which comes at once still finds
        // its own entry to take off.
        waiting++;
        // A title that was asked for before keeps its row. Greeting returns with every language,
        // and the total in Tell stays at six.
        if (!rows.TryGetValue(title, out var row)) {
            row = rows[title] = Pieces.Text(plate.Transform, "", 20, Pieces.Accent, TextAlign.Right | TextAlign.Middle);
            // The new row is already in the dictionary here, so the first one lies at 76 + 32 =
            // 108 and the sixth at 268, ending at 300, just above the greeting at 312.
            row.Rect.At(24, 76 + rows.Count * 32, 572, 32);
            Pieces.Text(plate.Transform, title).Rect.At(24, 76 + rows.Count * 32, 400, 32);
        }
        row.Text = "on its way";
        Tell();
        var since = Stopwatch.StartNew();
        Manager.AsyncLoadAsset(name, callback: found => {
            waiting--;
            row.Text = $"came in {since.Elapsed.TotalSeconds:0.0} s";
            Tell();
            take(found);
        });
    }

    /// <summary>
    /// Each title has at most one request under way, so rows less waiting is what has arrived: six
    /// rows with one waiting give "5 of 6".
    /// </summary>
    void Tell() => state.Text = $"{rows.Count - waiting} of {rows.Count} things have come over the network";

    void Greet() => Ask("greeting.bytes", "Greeting", found => {
        if (found.GetProviderDataById(found.CurProviderPoint)!.GetDataObject() is byte[] text) greeting.Text = Encoding.UTF8.GetString(text);
        greeted = found.CurProviderPoint;
    });

    protected override void OnUpdate() {
        if (isAlone) MuliThreadJobWork.Instance.Update();
        // The clock below stands still meanwhile, so a greeting stays up for its full time after
        // arriving, and greeted belongs to the text on show when it is recycled.
        if (waiting > 0) {
            if (App.Options.Mode != AppMode.Window) Thread.Sleep(10);           // without a display frames are faster than the network
            return;
        }
        if ((time += Time.Delta) < LanguageSeconds) return;
        time = 0;
        ResHandlerPool.Instance.RecycleProvider(greeted);
        // Goes round: 0, 1, 2 and back to 0.
        language = (language + 1) % greetings.Length;
        Manager.SetCurrentLanguage(greetings[language].Slot);
        Greet();
    }

    protected override void OnDestroyed() {
        if (server != null) {
            Manager.Uninit();                           // first, or what is on its way would miss its server and its folder
            server.Dispose();
            AppConst.ABPath = before;
            CdnNetManager.Instance.SetConnectCdnUrl(null);
            // Opens again what CloseShipped unloaded, for whoever wants the scene from the shipped
            // files later.
            Bundle.Open(PathOf(Scene + ".scene"));
        }
        // Both folders are made by the field initialisers, so they have to go even when no server
        // was found.
        Directory.Delete(served, true);
        Directory.Delete(folder, true);
    }

    // ---- what the server has ----

    static string PathOf(string bundle) => Path.Combine(Folders.Shipped, bundle.Replace('/', '.') + ".bundle");
    /// <summary>
    /// PathOf turns slashes into dots: older/islet.scene is read from older.islet.scene.bundle. A
    /// missing file throws and ends OnStart.
    /// </summary>
    static byte[] Shipped(string bundle) => File.ReadAllBytes(PathOf(bundle));

    // Else the scene would be found here.
    static void CloseShipped() { foreach (var bundle in Bundle.All.ToArray()) if (bundle.Name == Scene + ".scene") bundle.Unload(true); }

    /// <summary>
    /// Packs one text into a bundle in memory and hands its bytes to Slot, just as if they had been
    /// read from a shipped file.
    /// </summary>
    AssetManifestSlot Greeting(int number) {
        var (slot, text) = greetings[number];
        var bundle = new BundleWriter("greeting." + slot);
        bundle.Add("greeting." + slot, "greeting.bytes", typeof(TextAsset), Encoding.UTF8.GetBytes(text));
        var bytes = new MemoryStream();
        bundle.Save(bytes);
        return Slot(slot, ("greeting." + slot, bytes.ToArray(), "greeting.bytes", LoadType.Bytes));
    }

    AssetManifestSlot Slot(string slot, params (string Name, byte[] Data, string Asset, LoadType Type)[] bundles) {
        // The path of the download address starts with a slash, so it can simply be appended to
        // the served folder; a request for that address then meets the same folder below the
        // server's root.
        string place = Directory.CreateDirectory(served + new Uri(CdnNetManager.Instance.GetMainVersionDownUrl()).AbsolutePath + "/" + slot).FullName;
        FileMeta[] records = [.. bundles.Select(bundle => {
            // The file is named by the hash of its content, and the record carries the same hash
            // and the length. Change the bytes after this and record and file no longer agree.
            string md5 = Convert.ToHexStringLower(MD5.HashData(bundle.Data));
            File.WriteAllBytes(Path.Combine(place, md5), bundle.Data);
            // In the slot english, greeting.english gets the variant name greeting, which the
            // three languages thus share. A name without the ending stays whole.
            string ending = "." + slot;
            return new FileMeta {
                name = bundle.Name, variantName = bundle.Name.Replace(ending, ""),
                md5 = md5, len = (uint)bundle.Data.Length,
                fileNames = [bundle.Asset], loadTypes = [(ushort)bundle.Type]
            };
        })];
        return new(slot, records, [], [], AssetManifestSlot.NumberNames(records));
    }
}
