using Engine.Scenes;
using Engine;

namespace Client.UI;

// The cells come in one group after another.
public partial class LoopGridLayoutGroup {
    /// <summary>They do so each time that the grid is activated.</summary>
    [Stored] public bool m_IsOpenLoopGridAnimation;
    /// <summary>Seconds before the first group, between two, and how fast they pass.</summary>
    [Stored] public float m_LoopGridAnimationDelay, m_LoopGridAnimationInterval = 0.01f, m_LoopGridAnimationSpeed = 1;
    /// <summary>How many cells come in together.</summary>
    [Stored] public int m_LoopGridAnimationCount = 1;
    /// <summary>Which animations of the cells are played.</summary>
    [Stored] public CommonTriggerType m_triggerType = CommonTriggerType.OnLoopGrid;

    CommonTriggerType? asked;                           // before the grid was active
    int playedAnimaIndex, playedAnimaLockup = 1;
    bool isPlayAnima;
    float playedAnimaTime;

    /// <summary>The cells come in, if the grid is made for it.</summary>
    public void PlayInitLoopAnima() { if (m_IsOpenLoopGridAnimation) Begin(); }

    /// <summary>The cells go to the beginning of such animations and come in again.</summary>
    public void PlayAnim(CommonTriggerType triggerType) {
        if (isPlayAnima) foreach (var slot in slots) if (slot.Cell.Alive()) CellTriggers.FinishAll(slot.Cell.SceneObject, m_triggerType);
        m_triggerType = triggerType;
        if (!bActive) { asked = triggerType; return; }
        foreach (var slot in slots) if (slot.Cell.Alive()) CellTriggers.ResetAll(slot.Cell.SceneObject, triggerType, true);
        Begin();
    }

    void PlayPending() {
        if (asked is not { } type) { PlayInitLoopAnima(); return; }
        asked = null;
        PlayAnim(type);
    }

    void Begin() => (playedAnimaIndex, playedAnimaLockup, isPlayAnima, playedAnimaTime) = (0, 0, true, m_LoopGridAnimationInterval - m_LoopGridAnimationDelay);

    void StepAnimation() {
        if (!isPlayAnima) return;
        playedAnimaTime += Time.Delta * m_LoopGridAnimationSpeed;
        if (playedAnimaTime < m_LoopGridAnimationInterval) return;
        playedAnimaTime = 0;
        if (playedAnimaIndex >= slots.Count) { isPlayAnima = false; return; }
        int limit = Math.Max(1, m_LoopGridAnimationCount) * ++playedAnimaLockup;
        for (; playedAnimaIndex < slots.Count && playedAnimaIndex < limit; playedAnimaIndex++) {
            if (slots[playedAnimaIndex].Cell is not { } cell || !cell.Alive()) continue;
            if (cell.SceneObject.Active) CellTriggers.PlayAll(cell.SceneObject, m_triggerType, true);
            else CellTriggers.FinishAll(cell.SceneObject, m_triggerType);
        }
    }
}
