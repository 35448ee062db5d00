/*
 * Turns an override into whole hundredths for the short text, and back. On the way in, each marked
 * part sets its bit in flags and fills its numbers; on the way out, only numbers whose bit is set
 * are read. Both directions must agree on the four bits, or texts that players have kept would be
 * misread.
 */
using System.Numerics;

namespace Client.UI;

/// <summary>An override as its short text has it: marks in bits, numbers in hundredths.</summary>
public struct CompactUILayoutOverride {
    public byte flags;
    /// <summary>
    /// Finer steps are lost: 0.125 is kept as 12 and comes back as 0.12.
    /// </summary>
    public int a_x, a_y, p_x, p_y, al, sc;

    public readonly bool HasAnchor => (flags & 1) != 0;
    public readonly bool HasAnchorPos => (flags & 2) != 0;
    public readonly bool HasAlpha => (flags & 4) != 0;
    public readonly bool HasScale => (flags & 8) != 0;
    /// <summary>Whether anything is changed.</summary>
    public readonly bool HasAny() => flags != 0;

    /// <summary>The short form of an override.</summary>
    public static CompactUILayoutOverride FromUILayoutOverride(UILayoutOverride from) {
        CompactUILayoutOverride made = default;
        // Sets flags outright, since nothing is in it yet. The lines below add their bits to it,
        // so an anchor and a scale give 1 | 8 = 9.
        if (from.hasAnchor) (made.flags, made.a_x, made.a_y) = (1, FloatToInt(from.anchor.X), FloatToInt(from.anchor.Y));
        if (from.hasAnchorPos) (made.flags, made.p_x, made.p_y) = ((byte)(made.flags | 2), FloatToInt(from.anchorPos.X), FloatToInt(from.anchorPos.Y));
        if (from.hasAlpha) (made.flags, made.al) = ((byte)(made.flags | 4), FloatToInt(from.alpha));
        if (from.hasScale) (made.flags, made.sc) = ((byte)(made.flags | 8), FloatToInt(from.scale));
        return made;
    }

    /// <summary>The override itself.</summary>
    public readonly UILayoutOverride ToUILayoutOverride() {
        UILayoutOverride made = default;
        if (HasAnchor) (made.hasAnchor, made.anchor) = (true, new Vector2(IntToFloat(a_x), IntToFloat(a_y)));
        if (HasAnchorPos) (made.hasAnchorPos, made.anchorPos) = (true, new Vector2(IntToFloat(p_x), IntToFloat(p_y)));
        if (HasAlpha) (made.hasAlpha, made.alpha) = (true, IntToFloat(al));
        if (HasScale) (made.hasScale, made.scale) = (true, IntToFloat(sc));
        return made;
    }

    /// <summary>In hundredths; halves go to the even neighbour.</summary>
    public static int FloatToInt(float value) => (int)Math.Round((double)(value * 100f));
    /// <summary>From hundredths.</summary>
    public static float IntToFloat(int value) => (float)value / 100f;
}
