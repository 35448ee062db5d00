using Client.Audio;
using Engine.Motion;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Stands beside the director of a cutscene and passes on what it tells: tags to scripts, events to the sounds.</summary>
public sealed partial class TL_Receiver : Component, IMarkerReceiver {
    public void OnMarker(TimelineMarker marker) {
        if (marker is TL_SignalCommon common) TL_EventToLua.SendEventToLua(common.m_kSignalTag);
        else if (marker is TL_SignalWwise sound) AudioManager.PostEvent(sound.m_kWwiseEvent);
    }
}
