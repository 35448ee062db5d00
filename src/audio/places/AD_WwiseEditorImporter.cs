using AK;
using Client.Content;
using Engine;
using Engine.Scenes;

namespace Client.Audio;

/// <summary>Tries out sounds in a scene of its own, from the buttons of a tool.</summary>
public sealed partial class AD_WwiseEditorImporter : Component {
    [Stored] public string eventName = "";

    public void InitWwise() {
        NewResourceManager.Instance.Init();
        AudioManager.InitWwise(false);
        RemoveHidden();
        PostEvent("Play_BGM");
    }

    public void RemoveHidden() {
        for (int i = Scene.Active.RootCount - 1; i >= 0; i--) if (Scene.Active.Root(i) is { Name: "Hidden" } hidden) hidden.DestroyNow();
    }

    /// <summary>Always 0.</summary>
    public uint PostEvent(string name) => WwiseDefine.dataRevEvents.TryGetValue(name, out uint id) ? PostEvent(id) : 0;

    /// <summary>Always 0.</summary>
    public uint PostEvent(uint eventId) {
        AudioManager.PostEvent(eventId, Transform);
        return 0;
    }

    public void DisPoseWwise() => AudioManager.Instance.Uninit();
}
