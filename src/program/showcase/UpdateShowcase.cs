/*
 * Plays an endless round of a made-up download on the real panel. OnUpdate steers by time, loaded
 * and isAsking: a wait for the list, then Load in each frame, a question after the break, and a
 * rest at the end before Begin starts over. The field time is set back at these turns and so
 * measures the current stage.
 */
using Client.Content;
using Client.Game;
using Engine;
using Engine.Assets;
using Engine.Scenes;

namespace Client.Showcase;

/// <summary>Shows the panel of updates what a download would: it reads the list, fetches files, breaks off once, and goes on when it is told to.</summary>
public sealed partial class UpdateShowcase : Component {
    const float Total = 96 * 1024, Break = 0.62f, ListSeconds = 1.5f, WaitSeconds = 4, RestSeconds = 2;

    [Stored] public ObjectTemplate? Panel;

    UI_Sys_Login_RenewAnnouncementPanel panel = null!;
    float loaded, time;
    bool hasBroken, isAsking;

    protected override void OnCreated() {
        GameVersionProxy.SetImplementHandler(new GameVersion());            // as the launcher does
        panel = Panel!.Instantiate(Transform).Get<UI_Sys_Login_RenewAnnouncementPanel>()!;
        Begin();
    }

    protected override void OnUpdate() {
        time += Time.Delta;
        if (isAsking) {
            if (time > WaitSeconds) TryAgain();         // nobody is there
        } else if (loaded >= Total) {
            if (time > RestSeconds) Begin();
        } else if (time > ListSeconds) {
            panel.OnShowStateTips("PATCH_STAGE_UPDATE");
            Load();
        }
    }

    void Begin() {
        (loaded, time, hasBroken) = (0, 0, false);
        panel.Init();
        panel.OnShowStateTips("ResManifestLoading");
    }

    void Load() {
        float speed = 14 + 5 * MathF.Sin(time * 1.3f);  // megabytes a second
        // Counted in kilobytes, as Total is: at 14 megabytes a second, a frame of 0.02 seconds
        // adds about 287.
        loaded = Math.Min(Total, loaded + speed * 1024 * Time.Delta);
        panel.OnRefreshDownLoading(speed, loaded, Total);
        if (loaded >= Total) {
            time = 0;
            panel.OnVersionUpdateFinish();
        } else if (!hasBroken && loaded > Break * Total) {
            (hasBroken, isAsking, time) = (true, true, 0);
            panel.OnShowErrorTips("PATCH_DOWNLOAD_FILE_ERROR", true, TryAgain, static () => App.Quit());
        }
    }

    /// <summary>
    /// Called by the panel or when the wait is over. What is loaded stays, and time skips the list,
    /// so loading goes on in the next frame; hasBroken stays set, so it doesn't break again in this
    /// round.
    /// </summary>
    void TryAgain() {
        (isAsking, time) = (false, ListSeconds);
        panel.Init();
        panel.OnShowStateTips("ResManifestLoading");
    }
}
