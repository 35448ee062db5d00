using Engine;

namespace Client.Stage;

/// <summary>Gives a step in each frame to those who move, and drops them once they have arrived.</summary>
public sealed class AutoSmoothPositionManager {
    static AutoSmoothPositionManager? s_kInstance;

    readonly List<ITickable?> m_kActiveList = new(96);

    public static AutoSmoothPositionManager Instance => s_kInstance ??= new();

    /// <summary>Whoever is in already must not ask again.</summary>
    public void Register(ITickable item) => m_kActiveList.Add(item);

    public void Unregister(ITickable item) => m_kActiveList.Remove(item);

    /// <summary>Nobody would call off those who lead companions for them, and both the companion and whom it follows may soon serve others.</summary>
    internal void ForgetScripts() {
        foreach (var driver in m_kActiveList.OfType<PendantFollowDriver>().ToArray()) driver.ClearFollowSource();
        PendantFollowDriver.SetShareValue(null);
    }

    /// <summary>From the last to the first, so that each may leave, or take others along, in the middle of it.</summary>
    public void LateUpdate() {
        for (int i = m_kActiveList.Count - 1; i >= 0; i--) {
            if (i >= m_kActiveList.Count) continue;
            var item = m_kActiveList[i];
            if (item is null || item is EngineObject component && !component.Alive()) {
                m_kActiveList.RemoveAt(i);
                continue;
            }
            item.Tick();
            if (item.NeedsTick || i >= m_kActiveList.Count || m_kActiveList[i] != item) continue;
            m_kActiveList.RemoveAt(i);
            item.OnRemovedFromManager();
        }
    }
}
