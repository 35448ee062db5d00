using System.Numerics;
using Engine;
using Engine.Scenes;
using Vexmoor.CustomScene.Runtime;

namespace Client.Showcase;

/// <summary>The static pieces of a level, one for each of its sectors that has one. Scripts say which are there, and how good they look.</summary>
public sealed partial class LevelPieces : Component {
    readonly ShowcaseFiles files = new();
    readonly List<Piece> pieces = [];
    QualityManager? quality;
    SubsceneManager? manager;

    sealed class Piece {
        public int Sector;
        public Vector3 Place;
        public Subscene? Subscene;
    }

    /// <summary>Its file is called like this, and "_core.zksf".</summary>
    [Stored] public string Level { get; set; } = "";

    /// <summary>How many pieces the level has; 0 until they can be asked for.</summary>
    public int Count => pieces.Count;

    /// <summary>The quality that all pieces have, counted from 0. Another one takes effect when all of them can have it.</summary>
    public int Quality { get => quality?.Quality ?? -1; set => quality?.ChangeQuality(value); }

    /// <summary>How many qualities the level has.</summary>
    public int QualityCount => manager?.LevelStreamingData.Qualities.Count ?? 0;

    /// <summary>The middle of a piece; pieces are counted from 0.</summary>
    public Vector3 PlaceOf(int piece) => pieces[piece].Place;

    public bool IsDrawn(int piece) => pieces[piece].Subscene?.SubsceneProxy != null;

    /// <summary>Loads a piece, or lets go of it.</summary>
    public void Show(int piece, bool shown) {
        var of = pieces[piece];
        if (shown == (of.Subscene != null)) return;
        var sector = manager!.LevelStreamingData.Sectors[of.Sector];
        if (shown) of.Subscene = manager.LoadSubscene(of.Sector, sector.SubsceneName, sector.DataFileName, sector.DataLayerIndex, null, null);
        else {
            manager.UnloadSubscene(of.Subscene!);
            of.Subscene = null;
        }
    }

    protected override void OnStart() => StartRoutine(files.Open());

    protected override void OnUpdate() {
        files.Update();
        if (files.IsReady && manager == null) Open();
    }

    void Open() {
        quality = new();
        quality.ChangeQuality(0);
        manager = new(Level, quality, false);
        manager.Initialize($"{Level}_core.zksf", $"{Level}_resources.asset", (success, _) => { if (success) ListPieces(); }, null);
    }

    void ListPieces() {
        foreach (var layer in manager!.LevelStreamingData.Bvh) {
            if (!layer.IsValid) continue;
            foreach (var node in layer.Node)
                if (node.DataIndex >= 0 && manager.LevelStreamingData.Sectors[node.DataIndex].SubsceneName != "")
                    pieces.Add(new() { Sector = node.DataIndex, Place = node.Center });
        }
    }

    protected override void OnLateUpdate() => manager?.Update();

    protected override void OnDestroyed() {
        manager?.Dispose();
        quality?.Dispose();
        files.Close();
    }
}
