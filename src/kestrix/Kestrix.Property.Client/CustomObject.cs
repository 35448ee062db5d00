using Kestrix.Property.Common;

namespace Kestrix.Property.Client;

/// <summary>A container with named fields that only clients have.</summary>
public abstract class CustomObject : CustomType, ICustomObjectClient, TCustomTypeClient {
    public virtual void RemoveAllElementsFromRepo(IPropertyRepo repo) {
        foreach (PropertyDescriptor property in TypeFieldCache.GetTypeProperties(GetType()).PropertDiscriptors) {
            if (property.Access.IsContainer && property.Access.Get(this) is { } value) ((TCustomTypeClient)value).RemoveAllElementsFromRepo(repo);
        }
        if (_properetyId != 0) RemoveFromRepo(repo); // one that the game made itself was never there
    }

    public virtual void AutoResetClientPropertiesAfterTeleport(IPropertyRepo repo) => throw new NotImplementedException();
}
