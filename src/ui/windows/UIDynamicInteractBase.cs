using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>An item of a <see cref="UIDynamicContainer"/>: whether it is active, how large it may be, and what scripts hear of it.</summary>
public partial class UIDynamicInteractBase : Button, IRenewed {
    /// <summary>The mark on its object, kept for scripts.</summary>
    [Stored] public UIDynamicItem? m_kItem;
    /// <summary>It became the active one, or is it no longer.</summary>
    public Action? onActivate, onDeactivate;
    /// <summary>It was dropped on the screen, at so many ten-thousandths of its width and height.</summary>
    public Action<int, int>? onDragEndOut;
    /// <summary>It was dropped in its row; it left the row, or came back.</summary>
    public Action? onDragEndIn, onDraggingOut, onDraggingIn;
    /// <summary>Its place in the row.</summary>
    public Action<int>? onOrderChange;
    /// <summary>The size that it should take. The script gives it that.</summary>
    public Action<float, float>? onSizeLimitCallback;
    /// <summary>It is never taken out of the row.</summary>
    [Stored] public bool m_bIsFinalItem;
    /// <summary>The player may drag it.</summary>
    [Stored] public bool m_bCanDrag = true;
    /// <summary>It keeps its own largest size.</summary>
    public bool m_bIsActive;
    /// <summary>When it last changed places, and the seconds from one change to the next.</summary>
    public float m_fLastSwapTime, m_fSwapCooldown = 0.1f;
    /// <summary>What moves.</summary>
    [Stored] public UIRect? m_kInteractTransform;
    /// <summary>It floats on this canvas outside of the row.</summary>
    public Canvas? m_kInteractCanvas;
    /// <summary>Sees that canvas; none: it lies on the screen.</summary>
    public Camera? kTargetCam;
    /// <summary>Its parent outside of the row.</summary>
    public Transform? m_kOutTransRoot;
    /// <summary>The row.</summary>
    public UIRect? m_kParentContainer;
    /// <summary>The row.</summary>
    public UIDynamicContainer? m_kParentContainerUIDynamic;
    /// <summary>Its own largest size; 0: the size that it has.</summary>
    [Stored] public float m_fTabMaxWidth, m_fTabMaxHeight;
    /// <summary>The player drags it.</summary>
    public bool m_bIsDragging;

    /// <summary>As for its first user.</summary>
    public partial void Renew();

    /// <summary>Binds it to a row.</summary>
    public void InitializeInteractData(UIDynamicContainer container) {
        m_kParentContainer = (UIRect)container.Transform;
        m_kParentContainerUIDynamic = container;
        m_kInteractCanvas = container.m_kTargetCanvas;
        m_kOutTransRoot = m_kInteractCanvas.Alive() ? m_kInteractCanvas.Transform : null;
        kTargetCam = m_kInteractCanvas.Eye();
    }

    /// <summary>The row that it is bound to.</summary>
    public UIRect? GetParentContainer() => m_kParentContainer;
    /// <summary>It is bound to a row.</summary>
    public bool IsParentContainerValid() => m_kParentContainer.Alive();
    /// <summary>It keeps its own largest size.</summary>
    public bool IsActive() => m_bIsActive;
    /// <summary>The player drags it.</summary>
    public bool IsDragging() => m_bIsDragging;
    /// <summary>It is in its row, not on the screen.</summary>
    public bool IsBelongToContainer() => IsParentContainerValid() && Moving.Parent == m_kParentContainer;
    /// <summary>Its place in the row; 0 without one.</summary>
    public int GetComponentIndex() => m_kParentContainerUIDynamic.Alive() ? m_kParentContainerUIDynamic.GetComponentIndex(Moving) : 0;

    /// <summary>Its own largest size.</summary>
    public void SetMaxSizeDelta(float x, float y) => (m_fTabMaxWidth, m_fTabMaxHeight) = (x, y);
    /// <summary>What moves.</summary>
    public void SetInteractTrans(UIRect? kInteractTrans) => m_kInteractTransform = kInteractTrans;
    /// <summary>Whether it is never taken out of the row.</summary>
    public void SetIsFinalTab(bool isFinal) => m_bIsFinalItem = isFinal;
    /// <summary>Whether the player may drag it.</summary>
    public virtual void SetCanDrag(bool isCanDrag) => m_bCanDrag = isCanDrag;

    /// <summary>It takes its own largest size, and the others share the rest.</summary>
    public void ActivateComponent() {
        if (m_bIsActive) return;
        m_bIsActive = true;
        onActivate.Tell(this);
        if (m_kParentContainerUIDynamic.Alive()) m_kParentContainerUIDynamic.UpdateComponentLayout(true);
    }

    /// <summary>It is one like the others again, from the next layout on.</summary>
    public void DeactivateComponent() {
        if (!m_bIsActive) return;
        m_bIsActive = false;
        onDeactivate.Tell(this);
    }

    /// <summary>Back into the row, at its end.</summary>
    public void MoveBackToContainer() {
        if (!m_bCanDrag || m_bIsFinalItem || !IsParentContainerValid()) return;
        Moving.SetParent(m_kParentContainer);
        m_kParentContainerUIDynamic!.ReorderComponent(Moving, m_kParentContainerUIDynamic.GetComponentCount() - 1, false);
    }

    /// <summary>Out of the row, to so many ten-thousandths of the width and height of the screen.</summary>
    public void SetPosOutOfContainer(int iRatioX, int iRatioY) {
        if (!m_bCanDrag || m_bIsFinalItem || !m_kInteractTransform.Alive() || !m_kOutTransRoot.Alive()) return;
        var from = m_kInteractTransform.Position;
        m_kInteractTransform.SetParent(m_kOutTransRoot);
        var at = new Vector2(iRatioX * (float)Screen.Width, iRatioY * (float)Screen.Height) / 10000;
        m_kInteractTransform.Position = CanvasPlaces.ToWorld(at, from, kTargetCam);
        m_kInteractTransform.SiblingIndex = int.MaxValue;
    }

    /// <summary>What moves: the object that the row holds.</summary>
    private protected UIRect Moving => m_kInteractTransform.Alive() ? m_kInteractTransform : (UIRect)Transform;
}
