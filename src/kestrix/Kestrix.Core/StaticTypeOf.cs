namespace Kestrix.Core;

/// <summary>The type as a ready-made key of per-type tables.</summary>
public static class StaticTypeOf<T> {
    public static readonly Type Type = typeof(T);
}
