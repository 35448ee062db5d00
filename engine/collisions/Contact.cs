namespace Engine.Collisions;

/// <summary>Where a contact is in its course.</summary>
public enum ContactPhase {
    /// <summary>They did not touch in the last step.</summary>
    Begin,
    /// <summary>They still touch.</summary>
    Continue,
    /// <summary>They no longer touch.</summary>
    End
}

/// <summary>Two colliders that touched in a step, seen from one of them.</summary>
public struct Contact {
    /// <summary>Whether it begins or ends.</summary>
    public ContactPhase Phase;
    /// <summary>The collider of this side, and the one of the other.</summary>
    public Collider Own, Other;
    /// <summary>The push that this side got in the step.</summary>
    public Vector3 Impulse;
    /// <summary>Where they touch deepest.</summary>
    public Vector3 Point;
    /// <summary>There, towards this side.</summary>
    public Vector3 Normal;
}

/// <summary>A component that is told what touches the colliders of its object or body.</summary>
public interface IContactReceiver {
    /// <summary>At the end of each step in which they touch, and of the first in which they no longer do.</summary>
    void OnContact(Contact contact);
}

/// <summary>A component that is told who is in its trigger, or which triggers it is in.</summary>
public interface ITriggerReceiver {
    /// <summary>Once on entering, once on leaving.</summary>
    void OnTrigger(Collider own, Collider other, bool entered);
}
