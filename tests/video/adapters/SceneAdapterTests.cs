/*
 * Checks AndroidMediaPlayerAdapter: a film shown on a mesh, then in the interface, then one given
 * up before it opens. The constructor registers the callbacks that write into Told. A display
 * target has to be set before OpenMedia, which otherwise reports an error and the end. The three
 * kinds of path are tried along the way.
 */
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;
using Engine.Videos;
using orvel.libvlc;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Tests.Video;

/// <summary>The adapter that scenes can carry in place of the usual one.</summary>
public sealed class SceneAdapterTests : VideoTest {
    readonly AndroidMediaPlayerAdapter adapter;

    public SceneAdapterTests() => (adapter = new SceneObject("adapter").Add<AndroidMediaPlayerAdapter>()).SetEventCallbacks(Tell("started"), Tell("finished"));

    [Fact]
    public void A_film_is_seen_on_a_mesh_then_in_the_interface() {
        if (!VideoPlayer.Available) return;
        Begin();
        var wall = new SceneObject("wall").Add<MeshRenderer>();
        adapter.SetDisplayTargetToMesh(wall.Transform);
        // The film is moved into the persistent folder because the next call names it relative to
        // that folder.
        File.Move(Save("a.avi", Film(20)), Directory.CreateDirectory(Folders.Persistent) + "/a.avi");
        adapter.OpenMedia("a.avi", true, false, PlayerPathType.RelativeToPersistentDataFolder);
        Assert.True(Until(adapter.IsPlaying));
        adapter.Pause();
        Assert.True(Until(adapter.IsPaused));
        adapter.Resume();
        Assert.True(Until(() => Told.Contains("finished")));
        // Pausing and going on must not tell a second start.
        Assert.Equal(["started", "finished"], Told);
        Assert.Equal(2, adapter.GetDuration(), 0.1);

        var image = new SceneObject("image", new SceneObject("canvas").Add<Canvas>().Transform).Add<RawImage>();
        image.SceneObject.Add<MediaPlayerAndroid>();
        adapter.SetDisplayTarget(image.Transform);
        Told.Clear();
        // The mesh's player runs again after the target has changed. Were the adapter still
        // listening to it, its events would show up in Told beside those of the new film.
        wall.SceneObject.Get<MediaPlayerMesh>()!.Play();        // nobody hears of it any more
        adapter.OpenMedia(Save("b.avi", Film(30)), true, false, PlayerPathType.AbsolutePathOrURL);
        Assert.True(Until(() => image.Texture != null && Told.Contains("finished")));
        Assert.Equal(["started", "finished"], Told);

        Told.Clear();
        // The path is static, so it is put back at the end for whatever runs later.
        string shipped = AppConst.StreamAssetsPath;
        AppConst.StreamAssetsPath = TemporaryFolder;
        adapter.OpenMedia("b.avi", true, false, PlayerPathType.RelativeToStreamingAssetsFolder);
        // Switched off right after the request, the adapter must tell neither a start nor an end.
        adapter.Enabled = false;                        // before its copy is there
        Assert.False(App.RunUntil(() => Told.Count > 0, 1));
        AppConst.StreamAssetsPath = shipped;
    }

    [Fact]
    public void Who_waits_for_the_end_hears_of_what_cannot_be_opened() {
        // No target was set, so it gives up within the call, before the film could matter; no
        // frame has to run.
        adapter.OpenMedia("a.avi", true, false, PlayerPathType.AbsolutePathOrURL);
        Assert.Equal(["finished"], Told);
        Assert.Contains("播放器显示目标未初始化", TakeError());
    }
}
