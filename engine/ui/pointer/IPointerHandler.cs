namespace Engine.UI;

/// <summary>What all interfaces for pointer events have in common.</summary>
public interface IPointerHandler {
    /// <summary>False: the next object above is asked. Classes made to be derived from declare it as virtual.</summary>
    bool Handles(PointerEventKind kind, PointerEvent e) => true;
}

/// <summary>Gets to know that a pointer comes and goes, also over what lies below its object.</summary>
public interface IPointerHover : IPointerHandler {
    /// <summary>It has come.</summary>
    void OnPointerEnter(PointerEvent e);
    /// <summary>It has gone.</summary>
    void OnPointerExit(PointerEvent e);
}

/// <summary>Gets presses and releases.</summary>
public interface IPointerPress : IPointerHandler {
    /// <summary>A button went down here.</summary>
    void OnPointerDown(PointerEvent e);
    /// <summary>The button that went down here is up again, or something else is dragged with it.</summary>
    void OnPointerUp(PointerEvent e);
}

/// <summary>Gets clicks.</summary>
public interface IPointerClick : IPointerHandler {
    /// <summary>A button went down and up here.</summary>
    void OnPointerClick(PointerEvent e);
}

/// <summary>Gets the wheel.</summary>
public interface IPointerWheel : IPointerHandler {
    /// <summary>The wheel was turned here.</summary>
    void OnPointerWheel(PointerEvent e);
}

/// <summary>Can be dragged.</summary>
public interface IPointerDrag : IPointerHandler {
    /// <summary>At the press, which may become a drag.</summary>
    void OnPotentialDrag(PointerEvent e) { }
    /// <summary>The pointer has moved far enough.</summary>
    void OnBeginDrag(PointerEvent e) { }
    /// <summary>In every frame with movement.</summary>
    void OnDrag(PointerEvent e);
    /// <summary>The button is up.</summary>
    void OnEndDrag(PointerEvent e) { }
}
