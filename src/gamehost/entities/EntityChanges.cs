using Kestrix.Base;
using Kestrix.Property.Common;

namespace Kestrix.GameHost;

/// <summary>Replication: where each new value of a property goes: into the journal, to those who see the entity, and to its own hook.</summary>
public partial class ServerEntity : IPropertyChangePublisher {
    IPropertyOwner? IPropertyChangePublisher.LivePropertyOwner => isPropertyTreeReady ? PropertyOwner : null;

    uint IPropertyChangePublisher.FieldTarget => 0;

    /// <summary>Until it has been made a change belongs to its first state, which only those lack who see it already.</summary>
    bool IPropertyChangePublisher.PublishesPropertyChanges => (IsCreateCompleted() || HasObserver(0)) && !IsDestroyed();

    void IPropertyChangePublisher.PublishPropertyChange(in PropertyChange change) {
        if (IsCreateCompleted()) HandlePersistPropertyChange(change);
        if (HasObserver(change.Flag)) SendPropertyUpdate(change);
    }

    void IPropertyChangePublisher.OnPropertyChangePublished(in PropertyChange change) {
        if (!IsCreateCompleted()) return;
        try {
            OnCustomTypePropertiesChanged(change);
        } catch (Exception e) {
            ExceptionHandler.Default.HandleException(e);
        }
    }

    /// <summary>Only a kind of entity that others can see has somebody to send it to.</summary>
    private protected virtual void SendPropertyUpdate(in PropertyChange change) { }
}
