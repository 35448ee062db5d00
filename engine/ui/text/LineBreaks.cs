using System.Buffers;

namespace Engine.UI;

/// <summary>Text wrapping: a line may end at spaces, and beside Chinese, Japanese and Korean characters unless punctuation holds them together.</summary>
internal static class LineBreaks {
    // These stay with the character before them, or with the one behind.
    static readonly SearchValues<char> closing = SearchValues.Create("!%),.:;?]}¢°·ˇˉ―‖’”…‰′″›℃∶、。〃〉》」』】〕〗〞︶︺︾﹀﹄﹚﹜﹞！＂％＇），．：；？］｀｜｝～￠ぁぃぅぇぉっゃゅょゎァィゥェォッャュョヮヵヶーヽヾ々");
    static readonly SearchValues<char> opening = SearchValues.Create("$([{£¥‘“‹〈《「『【〔〖〝﹗﹙﹛＄（．［｛￡￥");

    /// <summary>Whether a line may end between two neighbours.</summary>
    public static bool Between(int first, int second) {
        if (IsSpace(second)) return false;
        if (IsSpace(first)) return true;
        if (first < 0x2E80 && second < 0x2E80 || !IsIdeograph(first) && !IsIdeograph(second)) return false;
        return !(second < 0x10000 && closing.Contains((char)second)) && !(first < 0x10000 && opening.Contains((char)first));
    }

    /// <summary>Has a width but no ink, and doesn't count at the end of a line.</summary>
    public static bool IsSpace(int codePoint) => codePoint is ' ' or '\t' or 0x200B or 0x3000 or >= 0x2000 and <= 0x2006 or >= 0x2008 and <= 0x200A;

    // Everything that is written without spaces: scripts, their punctuation, full-width letters.
    public static bool IsIdeograph(int c) => c
        is >= 0x2E80 and <= 0xA4CF
        or >= 0xAC00 and <= 0xD7AF
        or >= 0xF900 and <= 0xFAFF
        or >= 0xFE30 and <= 0xFE4F
        or >= 0xFF00 and <= 0xFFEF
        or >= 0x1F300 and <= 0x1FAFF
        or >= 0x20000 and <= 0x3FFFF;
}
