using System.Collections;
using Client.Content;
using Client.Game;
using Client.Navigation;
using Client.Stage;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Vexmoor;
using Vexmoor.GPUDrivenTerrain;
using Vexmoor.MuliThreadJobWork;
using ZkQS;

namespace Client.Showcase;

/// <summary>The files of the game and its way of drawing, for a showcase that also runs without the game around it.</summary>
sealed class ShowcaseFiles {
    bool isOurs;

    /// <summary>No game runs around the showcase, so whatever a game does in each frame is up to it.</summary>
    public bool IsOurs => isOurs;

    public bool IsReady { get; private set; }

    /// <summary>Pictures are made as in the game.</summary>
    public bool HasLook { get; private set; }

    /// <summary>A routine that ends when files can be asked for. What is missing here comes from a server, if one is set.</summary>
    public IEnumerator Open(bool withLook = true) {
        isOurs = !NewResourceManager.Instance.IsInited;
        if (isOurs) {
            (StreamingLog.IsEnableLog, StreamingLog.MinLogLevel) = (true, LogLevel.Error);      // as the game does: what can't stream is an error here, too
            yield return new DownloadPatchListWork().StartWorkInternal();
            NewResourceManager.Instance.Init();
            ResMgr.Instance.Init(new VexaResManagerImpl());
            if (LauncherUtils.IsAssetValid(CustomTMPConst.DataShortName)) VexaTMPEntrance.LoadMMapTMPData();
            GPUDrivenTerrainBase.EnableWholeBake = static () => Gpu.SaveWork;        // as in the game, or each picture blends all ground anew
            QS_LoadJson.LoadStringFromFile = NewResourceManager.Instance.LoadStringFromFile;
            if (withLook) {
                NewResourceManager.Instance.AsyncLoadAsset("universalrp-mediumquality.asset",
                    found => (RenderPipeline.Current, HasLook) = (found.GetAsset<RenderPipeline>(), true));
            }
        }
        IsReady = true;
    }

    /// <summary>To be called in each frame.</summary>
    public void Update() {
        if (!isOurs || !IsReady) return;
        MuliThreadJobWork.Instance.Update();
        NewResourceManager.Instance.Update(Time.RealDelta);
    }

    public void Close() {
        if (!isOurs || !IsReady) return;
        Scene.Find<PF_AStar>(true)?.ClearData();         // its map lies in memory that goes before it
        RenderPipeline.Current = null;
        QS_LoadJson.LoadStringFromFile = null;
        GPUDrivenTerrainBase.EnableWholeBake = null;
        CustomFormatReaderManager.Instance.Init(null);  // what it reads goes, too
        ResMgr.Instance.Init(null);
        NewResourceManager.Instance.ClearAllHandles();
        NewResourceManager.Instance.Uninit();
    }
}
