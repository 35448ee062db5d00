namespace Vexmoor.CustomScene.Runtime;

public static class SubsceneUtility {
    /// <summary>The bits of a level and of all below it.</summary>
    public static uint GetQualityMask(int quality) {
        uint mask = 0;
        for (int bit = Math.Min(quality, 31); bit >= 0; bit--) mask |= 1u << bit;
        return mask;
    }

    /// <summary>Lengthens a list with empty places.</summary>
    public static void EnsureListCount<T>(List<T?> list, int count) {
        if (list.Count >= count) return;
        list.EnsureCapacity(count);
        while (list.Count < count) list.Add(default);
    }
}
