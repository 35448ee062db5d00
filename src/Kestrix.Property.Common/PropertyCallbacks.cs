/*
 * Finds a callback by the root's runtime type and the field path, and calls it by reflection; a
 * path without an entry is passed over.
 */
using System.Reflection;
using Kestrix.Logging;

namespace Kestrix.Property.Common;

static class PropertyCallbacks {
    /// <summary>Runs the method that the root's class declares for the path, if it does.</summary>
    public static void Invoke(object root, string fieldPath, object obj, PNotify op, object? old, object? now, object? key, string logTail) {
        if (!TypePropertyCallbackCache.GetPropertyCallbacks(root.GetType()).OnMethodDescriptorMap.TryGetValue(fieldPath, out PropertyCallbackDescriptor? callback)) return;
        try {
            // DoNotWrapExceptions lets the callback's own exception reach the catch, not a
            // TargetInvocationException around it.
            callback.Method.Invoke(root, BindingFlags.DoNotWrapExceptions, null, [obj, op, old, now, key], null);
        } catch (Exception e) {
            Log.Exception(e, $"OnFieldChanged Exception - fieldPath:{fieldPath}{logTail}");
            throw;
        }
    }
}
