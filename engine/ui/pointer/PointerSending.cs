/*
 * Decides which components take a pointer event and calls them. FindUp climbs from an object to
 * the first one with a taker, and Send then delivers to that object alone. Both rely on Takes,
 * which checks the interface, the enabled state and the component's own answer. Exceptions from
 * components are logged and don't reach the caller.
 */
using Engine.Scenes;

namespace Engine.UI;

/// <summary>Brings pointer events to the components that handle them.</summary>
static class PointerSending {
    /// <summary>
    /// A stack and not one list, because a handler may send another event while its caller still
    /// walks its own takers.
    /// </summary>
    static readonly Stack<List<IPointerHandler>> lists = new();

    /// <summary>The nearest object, from here upwards, that handles such events.</summary>
    public static SceneObject? FindUp(SceneObject? from, PointerEventKind kind, PointerEvent e) {
        // Starts with the object itself; one that is null or has ended gives null.
        for (var at = from.Alive() ? from.Transform : null; at != null; at = at.Parent)
            if (Handles(at.SceneObject, kind, e)) return at.SceneObject;
        return null;
    }

    public static bool Handles(SceneObject target, PointerEventKind kind, PointerEvent e) {
        if (!target.Alive()) return false;
        var components = target.Components;
        for (int i = 0; i < components.Count; i++) if (Takes(components[i], kind, e)) return true;
        return false;
    }

    /// <summary>To all components of one object that handle it; what they do may end the object.</summary>
    public static bool Send(SceneObject? target, PointerEventKind kind, PointerEvent e) {
        if (!target.Alive()) return false;
        if (!lists.TryPop(out var takers)) takers = [];
        // Takers are gathered before any is called, so handlers may add or remove components. Each
        // is checked again before its call, as an earlier one may have disabled it.
        foreach (var c in target.Components) if (Takes(c, kind, e)) takers.Add((IPointerHandler)c);
        // True even if a taker then throws or is skipped: it says that somebody wanted the event.
        bool any = takers.Count > 0;
        foreach (var taker in takers)
            if (((Component)taker).EnabledInTree)
                try { Call(taker, kind, e); } catch (Exception x) { Log.Exception(x, (Component)taker); }
        takers.Clear();
        lists.Push(takers);
        return any;
    }

    static bool Takes(Component c, PointerEventKind kind, PointerEvent e) {
        if (c is not IPointerHandler handler || !c.EnabledInTree || !Fits(handler, kind)) return false;
        // A handler that throws here counts as one that doesn't want the event.
        try { return handler.Handles(kind, e); } catch (Exception x) { Log.Exception(x, c); return false; }
    }

    /// <summary>
    /// Has to agree with the casts in Call. A new kind would fall under drag here and do nothing
    /// there, so it needs a line in both.
    /// </summary>
    static bool Fits(IPointerHandler handler, PointerEventKind kind) => kind switch {
        PointerEventKind.Enter or PointerEventKind.Exit => handler is IPointerHover,
        PointerEventKind.Down or PointerEventKind.Up => handler is IPointerPress,
        PointerEventKind.Click => handler is IPointerClick,
        PointerEventKind.Wheel => handler is IPointerWheel,
        _ => handler is IPointerDrag,
    };

    static void Call(IPointerHandler to, PointerEventKind kind, PointerEvent e) {
        switch (kind) {
            case PointerEventKind.Enter: ((IPointerHover)to).OnPointerEnter(e); break;
            case PointerEventKind.Exit: ((IPointerHover)to).OnPointerExit(e); break;
            case PointerEventKind.Down: ((IPointerPress)to).OnPointerDown(e); break;
            case PointerEventKind.Up: ((IPointerPress)to).OnPointerUp(e); break;
            case PointerEventKind.Click: ((IPointerClick)to).OnPointerClick(e); break;
            case PointerEventKind.Wheel: ((IPointerWheel)to).OnPointerWheel(e); break;
            case PointerEventKind.PotentialDrag: ((IPointerDrag)to).OnPotentialDrag(e); break;
            case PointerEventKind.BeginDrag: ((IPointerDrag)to).OnBeginDrag(e); break;
            case PointerEventKind.Drag: ((IPointerDrag)to).OnDrag(e); break;
            case PointerEventKind.EndDrag: ((IPointerDrag)to).OnEndDrag(e); break;
        }
    }
}
