using Engine.Scenes;

namespace Client.Game;

/// <summary>The screen of an update. Buttons come with the one that agrees first.</summary>
public interface ILauncherUI {
    /// <summary>What the player may interrupt.</summary>
    PatchPipeline? Pipeline { set; }

    /// <summary>The fraction goes from 0 to 1.</summary>
    void SetUpdateProgress(float progress, string mainTitle, string subTitle);

    /// <summary>Asks whether a new version of the program itself is to be fetched.</summary>
    MessageBoxRequest DoWaitForShowAppUpdateMsg(string message, string[] buttons);

    MessageBoxRequest DoWaitForShowMsg(string message, string[] buttons);
    void DestroySelf();
    void SetStage(string stage);
    void SetTitle(string mainTitle, string subTitle);
    void SetLocalGameVersionAndResVersion(uint gameVersion, uint patchVersion);
    void SetRemoteGameVersionAndResVersion(uint gameVersion, uint patchVersion);
    void StopRoutine(Routine routine);
}
