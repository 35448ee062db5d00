/*
 * Tests a package id against a range, such as 0 to 99 for those the launcher patches.
 */
namespace Client.Content;

public static class DynamicResDefine {
    /// <summary>Both ends count.</summary>
    public static bool IsInRange(ushort id, ushort start, ushort end) => id >= start && id <= end;
}
