using Client.Base;
using Client.Scripts;
using Engine;
using Engine.Motion;

namespace Client.Stage;

/// <summary>
/// Goes through a list while its clip runs, and tells scripts about each item and about the end.
/// The first item is only the beginning: it isn't told.
/// </summary>
abstract class TL_ListBehaviour<T>(List<T> items, float interval, string notice, bool isFullAtFirst, double margin) : TimelineBehaviour {
    int m_iCurrentIndex;
    float m_fNowTime = isFullAtFirst ? interval : 0;
    bool isOpen;                                        // something was told, and no end yet

    protected override void OnFrame(float delta, EngineObject? target) {
        m_fNowTime += delta * Time.Scale;
        if (m_fNowTime < interval) return;
        m_fNowTime = 0;
        if (++m_iCurrentIndex >= items.Count) TellEnd();
        else {
            isOpen = true;
            Tell(notice, items[m_iCurrentIndex]);
        }
    }

    protected override void OnPause() { if (LocalTime >= Duration - margin) TellEnd(); }

    // Stopped in the middle: what is shown or heard would stay.
    protected override void OnDestroyed() { if (isOpen) TellEnd(); }

    void TellEnd() {
        isOpen = false;
        Tell(notice + "End");
    }

    static void Tell(string notice, params object?[] values) {
        if (Calls.HasEnded(LA_LuaBridge.Instance.DoLuaLCEventImpl)) return;
        LA_LuaBridge.DoLuaLCEvent("LC_ModuleId.CScriptToLua", "LC_NotifyId.CScriptToLua." + notice, values);
    }
}
