using Kestrix.Property.Common;

namespace Kestrix.Property.Client;

public static class IPropertyEntityClientExtensions {
    /// <summary>Applies one change that the server has sent.</summary>
    public static void HandlePropertyChange(this IPropertyEntityClient entity, in PropertyChange change, bool ignoreErr) =>
        throw new NotImplementedException();
}
