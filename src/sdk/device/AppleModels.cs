/*
 * Turns the identifier by which a device names its model into a readable name. NameOf looks it up
 * in a dictionary that Read builds from Table when the first model that isn't empty is asked for.
 * Each line of Table holds an identifier, a space and the name, and a range at the end of the
 * identifier becomes one entry for each number in it. The lookup is exact and heeds upper and
 * lower case.
 */
namespace Zk;

/// <summary>What phones and tablets that name themselves by numbers are called in the shops.</summary>
static class AppleModels {
    // The last number may be a range.
    const string Table = """
        iPhone1,1 iPhone 2G
        iPhone1,2 iPhone 3G
        iPhone2,1 iPhone 3GS
        iPhone3,1-3 iPhone 4
        iPhone4,1 iPhone 4S
        iPhone5,1-2 iPhone 5
        iPhone5,3-4 iPhone 5c
        iPhone6,1-2 iPhone 5s
        iPhone7,1 iPhone 6 Plus
        iPhone7,2 iPhone 6
        iPhone8,1 iPhone 6s
        iPhone8,2 iPhone 6s Plus
        iPhone8,4 iPhone SE (1st generation)
        iPhone9,1 iPhone 7
        iPhone9,3 iPhone 7
        iPhone9,2 iPhone 7 Plus
        iPhone9,4 iPhone 7 Plus
        iPhone10,1 iPhone 8
        iPhone10,4 iPhone 8
        iPhone10,2 iPhone 8 Plus
        iPhone10,5 iPhone 8 Plus
        iPhone10,3 iPhone X
        iPhone10,6 iPhone X
        iPhone11,2 iPhone XS
        iPhone11,4 iPhone XS Max
        iPhone11,6 iPhone XS Max
        iPhone11,8 iPhone XR
        iPhone12,1 iPhone 11
        iPhone12,3 iPhone 11 Pro
        iPhone12,5 iPhone 11 Pro Max
        iPhone12,8 iPhone SE (2nd generation)
        iPhone13,1 iPhone 12 mini
        iPhone13,2 iPhone 12
        iPhone13,3 iPhone 12 Pro
        iPhone13,4 iPhone 12 Pro Max
        iPhone14,2 iPhone 13 Pro
        iPhone14,3 iPhone 13 Pro Max
        iPhone14,4 iPhone 13 mini
        iPhone14,5 iPhone 13
        iPhone14,6 iPhone SE (3rd generation)
        iPhone14,7 iPhone 14
        iPhone14,8 iPhone 14 Plus
        iPhone15,2 iPhone 14 Pro
        iPhone15,3 iPhone 14 Pro Max
        iPhone15,4 iPhone 15
        iPhone15,5 iPhone 15 Plus
        iPhone16,1 iPhone 15 Pro
        iPhone16,2 iPhone 15 Pro Max
        iPod1,1 iPod touch (1st generation)
        iPod2,1 iPod touch (2nd generation)
        iPod3,1 iPod touch (3rd generation)
        iPod4,1 iPod touch (4th generation)
        iPod5,1 iPod touch (5th generation)
        iPod7,1 iPod touch (6th generation)
        iPod9,1 iPod touch (7th generation)
        iPad1,1 iPad
        iPad2,1-4 iPad 2
        iPad2,5-7 iPad mini
        iPad3,1-3 iPad 3rd Gen
        iPad3,4-6 iPad 4th Gen
        iPad4,1-3 iPad Air
        iPad4,4-6 iPad mini 2
        iPad4,7-9 iPad mini 3
        iPad5,1-2 iPad mini 4
        iPad5,3-4 iPad Air 2
        iPad6,3-4 iPad Pro 9.7 inch
        iPad6,7-8 iPad Pro 12.9 inch
        iPad6,11-12 iPad 5th Gen
        iPad7,1-2 iPad Pro 12.9 inch 2nd Gen
        iPad7,3-4 iPad Pro 10.5 inch
        iPad7,5-6 iPad 6th Gen
        iPad7,11-12 iPad 7th Gen
        iPad8,1-4 iPad Pro 11 inch
        iPad8,5-8 iPad Pro 12.9 inch 3rd Gen
        iPad8,9-10 iPad Pro 11 inch 2nd Gen
        iPad8,11-12 iPad Pro 12.9 inch 4th Gen
        iPad11,1-2 iPad mini 5th Gen
        iPad11,3-4 iPad Air 3rd Gen
        iPad11,6-7 iPad 8th Gen
        iPad12,1-2 iPad 9th Gen
        iPad13,1-2 iPad Air 4th Gen
        iPad13,4-7 iPad Pro 11 inch 3rd Gen
        iPad13,8-11 iPad Pro 12.9 inch 5th Gen
        iPad13,16-17 iPad Air 5th Gen
        iPad13,18-19 iPad 10th Gen
        iPad14,1-2 iPad mini 6th Gen
        iPad14,3-4 iPad Pro 11 inch 4th Gen
        iPad14,5-6 iPad Pro 12.9 inch 6th Gen
        i386 iPhone Simulator
        x86_64 iPhone Simulator
        """;

    /// <summary>
    /// Built once, even if several threads ask at the same time. Lazy also keeps an exception that
    /// Read throws and throws it again, so a single malformed line in Table would fail each lookup
    /// of a model that isn't empty.
    /// </summary>
    static readonly Lazy<Dictionary<string, string>> names = new(Read);

    /// <summary>"unknown" for none; what isn't in the table stays as it is.</summary>
    public static string NameOf(string? model) => string.IsNullOrEmpty(model) ? "unknown" : names.Value.GetValueOrDefault(model, model);

    static Dictionary<string, string> Read() {
        var found = new Dictionary<string, string>();
        // Trimming also takes off the carriage return that the literal holds when the source is
        // saved with Windows line ends; it would otherwise stay at the end of each name.
        foreach (string line in Table.Split('\n', StringSplitOptions.TrimEntries)) {
            // The first space parts the two, so a name may hold more of them: "iPad2,5-7 iPad
            // mini" gives the id "iPad2,5-7" and the name "iPad mini". A line without a space,
            // even an empty one, makes the slice throw.
            var (id, name) = (line[..line.IndexOf(' ')], line[(line.IndexOf(' ') + 1)..]);
            int comma = id.IndexOf(','), range = id.IndexOf('-');
            // Without a hyphen the id stands for one model. "i386" has no comma either, which does
            // no harm, as the comma's place is used only for ranges.
            if (range < 0) {
                found[id] = name;
                continue;
            }
            int first = int.Parse(id[(comma + 1)..range]), last = int.Parse(id[(range + 1)..]);
            // Both ends count: "iPad2,5-7" has the prefix "iPad2," and the numbers 5 to 7, so it
            // gives "iPad2,5", "iPad2,6" and "iPad2,7". An id that comes up again takes the later
            // name instead of throwing.
            for (int number = first; number <= last; number++) found[id[..(comma + 1)] + number] = name;
        }
        return found;
    }
}
