using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

// The children come in one batch after another.
public partial class LoopList {
    /// <summary>They do so by themselves, each time that the list opens with all its children.</summary>
    [Stored] public bool m_IsOpenLoopGridAnimation;
    /// <summary>Seconds before the first batch, and between two.</summary>
    [Stored] public float m_LoopGridAnimationDelay, m_LoopGridAnimationInterval = 0.01f;
    /// <summary>A batch is one line.</summary>
    [Stored] public bool m_IsLineAnim;
    /// <summary>Else so many cells.</summary>
    [Stored] public int m_LoopGridAnimationCount = 1;
    /// <summary>What is played when it opens.</summary>
    [Stored] public CommonTriggerType m_triggerType = CommonTriggerType.OnLoopGrid;
    /// <summary>Seconds from the last batch to the end of all.</summary>
    [Stored] public float m_AnimFinishTime = 0.5f;
    /// <summary>For templates; the list stays where it is in any case, and doesn't read the others.</summary>
    [Stored] public bool m_IsStayPosWhenPlayAnim, m_IsAnimFinishAtDisable = true;
    /// <summary>For templates; the list doesn't read it.</summary>
    [Stored] public float m_LoopGridAnimationSpeed = 1;

    bool isAnimDirty, isAnimFinishing, isAnimPlayed, isPendingAutoPlayAnim, isCompleteAllLoad;
    int nextAnimIndex;                                  // so many of the shown cells have begun
    double nextAnimTime, finishAnimTime;
    CommonTriggerType currentPlayType = CommonTriggerType.Custom1;
    UIGroup? contentCanvasGroup;

    /// <summary>How many cells come in together.</summary>
    public int AnimCount => Math.Max(1, m_IsLineAnim ? GetItemRowCount() : m_LoopGridAnimationCount);

    /// <summary>All shown children go to the beginning of such animations and come in, batch after batch.</summary>
    public void PlayAnim(CommonTriggerType triggerType) {
        if (isAnimDirty) FinishAnim(false);
        (isAnimDirty, nextAnimIndex, currentPlayType, nextAnimTime) = (true, 0, triggerType, Time.Game + m_LoopGridAnimationDelay);
        ResetAnim();
    }

    /// <summary>All come to the end at once; after the last batch only those that had not begun.</summary>
    public void FinishAnim(bool isFinished) {
        // Also those that have lost their cell on the way: the next one that gets them would be faint.
        for (int i = 0; i < slots.Count; i++) if (slots[i].Cell < 0 ? slots[i].IsAtBeginning : !isFinished || !slots[i].HasBegun) FinishSingleAnim(i);
        (isAnimDirty, isAnimFinishing) = (false, false);
        if (!Find()) return;
        scroll!.Enabled = isScrollEnabled;
        ScrollToTarget();
    }

    /// <summary>Everything shown goes to the beginning, and nobody scrolls.</summary>
    public void ResetAnim() {
        bool wasPlaying = isAnimDirty;
        Refresh();
        if (wasPlaying && !isAnimDirty) return;         // whoever fills the cells has ended it
        cellIndexToScroll = -1;
        if (scroll.Alive()) scroll.Enabled = false;
        ResetAllChildUIAnimation();
    }

    /// <summary>What is in view goes to the beginning, all else to the end.</summary>
    public void ResetAllChildUIAnimation() {
        for (int i = 0; i < slots.Count; i++) Prepare(i, 0);
    }

    /// <summary>A child goes to the beginning.</summary>
    public void ResetSingleAnim(int childIndex) {
        if (WidgetOf(childIndex) is not { } widget) return;
        isAnimPlayed = slots[childIndex].IsAtBeginning = true;
        CellTriggers.ResetAll(widget, currentPlayType);
    }

    /// <summary>A child goes to the end.</summary>
    public void FinishSingleAnim(int childIndex) {
        if (!isAnimPlayed || WidgetOf(childIndex) is not { } widget) return;
        slots[childIndex].IsAtBeginning = false;
        CellTriggers.FinishAll(widget, currentPlayType);
    }

    /// <summary>All have begun; after a while that ends it.</summary>
    public bool CheckAnimFinish() {
        if (!isAnimFinishing) return false;
        if (Time.Game - finishAnimTime >= m_AnimFinishTime) FinishAnim(true);
        return true;
    }

    SceneObject? WidgetOf(int child) => (uint)child < (uint)slots.Count && slots[child].Rect is { } rect && rect.Alive() ? rect.SceneObject : null;

    bool IsInWindow(int cell) => IsBetween(cell, windowFrom, windowTo);

    void BeginEntry() {
        (isAnimPlayed, isPendingAutoPlayAnim) = (false, m_IsOpenLoopGridAnimation);
        if (!m_IsOpenLoopGridAnimation || !Find()) return;
        contentCanvasGroup = content!.SceneObject.Get<UIGroup>() ?? content.SceneObject.Add<UIGroup>();
        if (slots.Count == 0) contentCanvasGroup.Alpha = 0;
        else if (contentCanvasGroup.Alpha < 1) (contentCanvasGroup.Alpha, isPendingAutoPlayAnim) = (1, false);
    }

    void EndEntry() {
        isPendingAutoPlayAnim = false;
        if (isAnimDirty || isAnimFinishing) FinishAnim(false);
        if (contentCanvasGroup.Alive()) contentCanvasGroup.Alpha = 1;
    }

    // Out of a callback of the list it waits for the end of this frame's step.
    void PlayPending() {
        if (!isPendingAutoPlayAnim || isWorking || !isCompleteAllLoad && !IsFilled) return;
        isPendingAutoPlayAnim = false;
        if (contentCanvasGroup.Alive()) contentCanvasGroup.Alpha = 1;
        PlayAnim(m_triggerType);
    }

    // A long list never has as many children as cells.
    bool IsFilled {
        get {
            if (isLayoutDirty || isContentDirty || waiting.Count > 0 || contentIndexEnd < contentIndexBegin) return false;
            for (int i = contentIndexBegin; i <= contentIndexEnd; i++) if (WidgetOf(cells[i].childIndex) == null) return false;
            return true;
        }
    }

    void StepEntry() {
        if (!isAnimDirty) return;
        for (int i = 0; i < slots.Count; i++) if (slots[i].IsNew) Prepare(i, nextAnimIndex);
        if (cells.Count > 0 && !CheckAnimFinish() && PlayNext()) (isAnimFinishing, finishAnimTime) = (true, Time.Game);
    }

    // What is still to come in goes to the beginning.
    void Prepare(int child, int firstCell) {
        var slot = slots[child];
        slot.IsNew = slot.HasBegun = false;
        if (slot.Cell < 0) return;
        if (slot.Cell >= firstCell && IsInWindow(slot.Cell)) ResetSingleAnim(child); else FinishSingleAnim(child);
    }

    // Begins what is due of the next batch. True when every shown cell has begun.
    bool PlayNext() {
        int count = AnimCount, end = count * (nextAnimIndex / count + 1), shown = 0;
        for (int i = contentIndexBegin; i <= contentIndexEnd; i++) {
            if (!IsInWindow(i)) continue;
            if (WidgetOf(cells[i].childIndex) is not { } widget) {
                if (waiting.Contains(i)) return false;
                continue;                               // scripts have none for it
            }
            if (shown == nextAnimIndex) {
                if (shown == end) nextAnimTime = Time.Game + m_LoopGridAnimationInterval;
                if (shown == end || Time.Game < nextAnimTime) return false;
                nextAnimIndex++;
                var slot = slots[cells[i].childIndex];
                (isAnimPlayed, slot.HasBegun, slot.IsAtBeginning) = (true, true, false);
                CellTriggers.PlayAll(widget, currentPlayType);
            }
            shown++;
        }
        return true;
    }
}
