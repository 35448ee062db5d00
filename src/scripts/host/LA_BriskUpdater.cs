using Client.Scripts;
using Engine;
using Vexmoor;

namespace Client.Scripts;

/// <summary>Calls the four globals that drive the scripts. They are looked up at the start and after each patch.</summary>
public sealed class LA_BriskUpdater {
    LuaFunction? m_kAction_LuaUpdate, m_kAction_LuaLateUpdate, m_kAction_LuaFixedUpdate, m_kAction_LuaFinalUpdate;

    public void Init(LuaEnv env) => Restart(env);

    /// <summary>Takes the functions of a state. One that a script defines later is seen after the next patch or restart.</summary>
    public void Restart(LuaEnv env) {
        m_kAction_LuaUpdate = env.Global.Get<LuaFunction>("Update");
        m_kAction_LuaLateUpdate = env.Global.Get<LuaFunction>("LateUpdate");
        m_kAction_LuaFixedUpdate = env.Global.Get<LuaFunction>("FixedUpdate");
        m_kAction_LuaFinalUpdate = env.Global.Get<LuaFunction>("FinalUpdate");
    }

    public void OnDispose() => m_kAction_LuaUpdate = m_kAction_LuaLateUpdate = m_kAction_LuaFixedUpdate = m_kAction_LuaFinalUpdate = null;

    public void OnDestroy() => OnDispose();

    public void Update() {
        try { m_kAction_LuaUpdate?.Run(Time.Delta, Time.RealDelta); }
        catch (Exception e) { Report("Update", e); }
    }

    public void LateUpdate() {
        try { m_kAction_LuaLateUpdate?.Run(); }
        catch (Exception e) { Report("LateUpdate", e); }
    }

    public void FixedUpdate() {
        try { m_kAction_LuaFixedUpdate?.Run(Time.FixedDelta); }
        catch (Exception e) { Report("FixedUpdate", e); }
    }

    public void FinalUpdate() {
        try { m_kAction_LuaFinalUpdate?.Run(); }
        catch (Exception e) { Report("FinalUpdate", e); }
    }

    /// <summary>The frame goes on after an error.</summary>
    static void Report(string method, Exception e) =>
        GS_Debug.LogError($"[LA_BriskUpdate.{method}]:: ERROR!!! {LuaException.WithFiles($"{e.Message}\n{e.StackTrace}")}");
}
