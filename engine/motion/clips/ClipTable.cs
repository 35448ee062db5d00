namespace Engine.Motion;

/// <summary>For each clip the places of what it moves in a figure. Clips that were destroyed don't stay.</summary>
sealed class ClipTable {
    readonly Dictionary<MotionClip, int[]> places = [];

    public int[]? Find(MotionClip clip) => places.GetValueOrDefault(clip);

    public void Add(MotionClip clip, int[] found) {
        foreach (var known in places.Keys) if (!known.Alive()) places.Remove(known);
        places.Add(clip, found);
    }

    public void Clear() => places.Clear();
}
