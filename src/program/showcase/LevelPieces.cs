using Engine;
using Engine.Scenes;
using Vexmoor;
using Vexmoor.CustomScene.Runtime;

namespace Client.Showcase;

/// <summary>The static pieces of a level, one for each of its sectors that has one. Scripts say which are there, and how good they look.</summary>
public sealed partial class LevelPieces : Component {
    readonly GameFiles files = new();
    readonly List<int> sectors = [];
    readonly List<Subscene?> pieces = [];
    QualityManager? quality;
    SubsceneManager? manager;

    /// <summary>Its file is called like this, and "_core.zksf".</summary>
    [Stored] public string Level { get; set; } = "";

    /// <summary>How many pieces the level has; 0 until they can be asked for.</summary>
    public int Count => pieces.Count;

    /// <summary>The quality that all pieces have, counted from 0.</summary>
    public int Quality { get => quality?.Quality ?? -1; set => quality?.ChangeQuality(value); }

    public string NameOf(int piece) => manager!.LevelStreamingData.Sectors[sectors[piece]].SubsceneName;
    public bool IsThere(int piece) => pieces[piece]?.SubsceneProxy != null;

    /// <summary>Loads a piece, or lets go of it.</summary>
    public void Show(int piece, bool shown) {
        if (shown == (pieces[piece] != null)) return;
        if (pieces[piece] is { } old) {
            manager!.UnloadSubscene(old);
            pieces[piece] = null;
            return;
        }
        var sector = manager!.LevelStreamingData.Sectors[sectors[piece]];
        pieces[piece] = manager.LoadSubscene(sectors[piece], sector.SubsceneName, sector.DataFileName, sector.DataLayerIndex, null, null);
    }

    protected override void OnStart() => StartRoutine(files.Open());

    protected override void OnUpdate() {
        files.Update();
        if (files.IsReady && manager == null) Open();
    }

    void Open() {
        if (ResMgr.Instance.Impl == null) ResMgr.Instance.Init(new VexaResManagerImpl());
        quality = new();
        quality.ChangeQuality(0);
        manager = new(Level, quality, false);
        manager.Initialize($"{Level}_core.zksf", $"{Level}_resources.asset", OnOpened, null);
    }

    void OnOpened(bool success, object? with) {
        if (!success) return;
        var all = manager!.LevelStreamingData.Sectors;
        for (int i = 0; i < all.Count; i++) {
            if (all[i].SubsceneName.ToString().Length == 0) continue;
            sectors.Add(i);
            pieces.Add(null);
        }
    }

    protected override void OnLateUpdate() => manager?.Update();

    protected override void OnDestroyed() {
        manager?.Dispose();
        quality?.Dispose();
        files.Close();
    }
}
