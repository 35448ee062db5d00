namespace TqSceneSpace;

/// <summary>One shared empty list for each element type.</summary>
public static class EmptyList<T> {
    private static readonly IReadOnlyList<T> ms_kList = new List<T>(0).AsReadOnly();

    public static IReadOnlyList<T> Get() => ms_kList;
}
