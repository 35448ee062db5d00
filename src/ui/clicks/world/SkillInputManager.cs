using System.Numerics;
using Client.Base;
using Engine;
using Engine.Inputs;
using Engine.Scenes;
using Engine.UI;
using Vexmoor.Base;

namespace Client.UI;

/// <summary>Whether a skill is being aimed.</summary>
public enum SkillState { Regular, ReleasingSkill }

/// <summary>Aims a skill with the mouse: a click into the scene releases it, one on the interface or with the right button calls it off.</summary>
public sealed class SkillInputManager : Singleton<SkillInputManager> {
    const float MoveCooldownDuration = 0.2f;            // the click that ends an aim is no order to go there

    SkillState _currentState;
    int _currentHoldSkillId = -1, _currentHoldUnitId = -1, m_iCurHoldSkillId, told;
    double _moveCooldownEnd = -1;
    bool isMouseOverUI;
    SceneObject? ignorObject;
    UIDragButton? m_kCurHoldSkillBtn;

    /// <summary>The end of an aim: skill, unit, and whether it was released.</summary>
    public event Action<int, int, bool>? OnSkillRelease;
    /// <summary>While a skill is aimed: the mouse came over the interface, or left it.</summary>
    public event Action<bool>? OnMouseOverUIChanged;
    /// <summary>While a skill is aimed: where the mouse is.</summary>
    public event Action<Vector2>? OnMouseMove;

    /// <summary>In every frame.</summary>
    public void Update() {
        if (_currentState == SkillState.ReleasingSkill) {
            OnMouseMove.Tell(Input.MousePosition);
            if (IsMouseOverUI() is var isOver && isOver != isMouseOverUI) OnMouseOverUIChanged.Tell(isMouseOverUI = isOver);
            FollowClicks();
        }
        if (Input.WentUp(Key.MouseRight)) _moveCooldownEnd = 0;
    }

    void FollowClicks() {
        if (_currentState != SkillState.ReleasingSkill || ignorObject.Alive() && ignorObject == Pointer.Selected) return;
        bool isLeft = Input.WentDown(Key.MouseLeft);
        if (!isLeft && !Input.WentDown(Key.MouseRight)) return;
        int before = told;
        InvokeSkillRelease(isLeft && !isMouseOverUI);
        if (told == before) SetState((int)SkillState.Regular, -1, -1);          // else a listener aims the next one
    }

    /// <summary>Begins or ends an aim.</summary>
    public void SetState(int newState, int onlySkillId, int unitId) {
        told++;
        var before = _currentState;
        _currentState = (SkillState)newState;
        MyInput.m_bIsBlockTouch = _currentState == SkillState.ReleasingSkill;
        if (before == SkillState.ReleasingSkill && _currentState != before) _moveCooldownEnd = Time.Game + MoveCooldownDuration;
        (_currentHoldSkillId, _currentHoldUnitId) = (onlySkillId, unitId);
    }

    public int GetState() => (int)_currentState;

    public int GetHoldSkillId() => _currentHoldSkillId;

    public int GetHoldUnitId() => _currentHoldUnitId;

    /// <summary>An aim has ended just now: clicks lead nowhere yet.</summary>
    public bool IsInMoveCooldown() => Time.Game < _moveCooldownEnd;

    /// <summary>While this is selected, clicks end no aim.</summary>
    public void SetIgnoreObject(SceneObject? obj) => ignorObject = obj;

    /// <summary>Tells the end of the aim; it goes on all the same.</summary>
    public void InvokeSkillRelease(bool isRelease) => OnSkillRelease.Tell(_currentHoldSkillId, _currentHoldUnitId, isRelease);

    public void AddOnSkillReleaseListener(Action<int, int, bool>? listener) => OnSkillRelease += listener;

    public void RemoveOnSkillReleaseListener(Action<int, int, bool>? listener) => OnSkillRelease -= listener;

    public void AddOnMouseOverUIListener(Action<bool>? listener) => OnMouseOverUIChanged += listener;

    public void RemoveOnMouseOverUIListener(Action<bool>? listener) => OnMouseOverUIChanged -= listener;

    public void AddOnMouseMoveListener(Action<Vector2>? listener) => OnMouseMove += listener;

    public void RemoveOnMouseMoveListener(Action<Vector2>? listener) => OnMouseMove -= listener;

    /// <summary>Whether something of the interface lies under the mouse now. What isn't on its layer, as an area for fingers, doesn't count.</summary>
    public bool IsMouseOverUI() {
        for (int i = 0; i < Pointer.Hits.Count; i++)
            if (Pointer.Hits[i].Target is { } target && target.Alive() && target.Layer == UT_Layer.ID_UI) return true;
        return false;
    }

    /// <summary>Whether the pointer was over the interface when it was last asked.</summary>
    public bool GetIsMouseOverUI() => isMouseOverUI;

    // ---- the button of the skill ----

    /// <summary>This button is held now. Another one that was goes up.</summary>
    public void SetPressingSkillBtn(int skillId, UIDragButton? btn) {
        if (m_kCurHoldSkillBtn is { } other && other.Alive() && other != btn) other.OnPointerUp(new());
        (m_kCurHoldSkillBtn, m_iCurHoldSkillId) = (btn, skillId);
    }

    public bool CheckSameAsCurHoldSkill(int skillId) => skillId == m_iCurHoldSkillId;

    public void ClearPressingSkillBtn() => (m_kCurHoldSkillBtn, m_iCurHoldSkillId) = (null, 0);

    public UIDragButton? GetCurHoldDragComp() => m_kCurHoldSkillBtn;

    /// <summary>The scripts end: nobody listens, and nothing is aimed.</summary>
    internal void ForgetScripts() {
        (OnSkillRelease, OnMouseOverUIChanged, OnMouseMove, ignorObject) = (null, null, null, null);
        ClearPressingSkillBtn();
        SetState((int)SkillState.Regular, -1, -1);
        _moveCooldownEnd = -1;
    }
}
