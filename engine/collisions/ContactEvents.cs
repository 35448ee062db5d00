using Engine.Scenes;

namespace Engine.Collisions;

/// <summary>Tells whoever listens what touches the colliders of its object or body, and who is in its triggers.</summary>
public sealed class ContactEvents : Component, IContactReceiver, ITriggerReceiver {
    /// <summary>A collider came into a trigger here, or one from here into a trigger: the other one, then the own.</summary>
    public event Action<Collider, Collider>? Entered;

    /// <summary>It has left again.</summary>
    public event Action<Collider, Collider>? Left;

    /// <summary>In each step in which something touches, and in the first in which it no longer does.</summary>
    public event Action<Contact>? Touched;

    void IContactReceiver.OnContact(Contact contact) => Touched.Tell(contact);

    void ITriggerReceiver.OnTrigger(Collider own, Collider other, bool entered) => (entered ? Entered : Left).Tell(other, own);
}
