using System.Globalization;
using System.Numerics;
using Kestrix.Logging;

namespace Bay;

/// <summary>Where a door is, as content/people/doors.txt says it. One with a distance shuts by itself once nobody is so near.</summary>
sealed record Door(int Number, Vector3 Place, float Far) {
    const float Reach = 8;                          // metres: games let her use it from some steps away, and she may run
    const float Rests = 20;                         // seconds

    Guest? opener;
    double restsUntil;

    /// <summary>
    /// One that shuts by itself stays shut for a while when somebody else has to shut it: else one beside a barrier keeps all others from the bridge.
    /// </summary>
    public bool Obeys(Guest guest, bool isOpen, double now) {
        if (Far == 0) return true;
        if (isOpen && now < restsUntil) return false;
        if (isOpen) opener = guest;
        else if (opener != null && opener != guest) (opener, restsUntil) = (null, now + Rests);
        return true;
    }

    public bool IsInReach(Guest guest) => Vector3.DistanceSquared(guest.Position, Place) < Reach * Reach;

    public bool IsNear(Guest guest) => Vector3.DistanceSquared(guest.Position, Place) < Far * Far;

    /// <summary>A place as these lines have it.</summary>
    public static string Write(Vector3 place) => string.Create(CultureInfo.InvariantCulture, $"{place.X:0.0} {place.Y:0.0} {place.Z:0.0}");

    /// <summary>A line that can't be read is told in the log, and that door obeys whoever is anywhere.</summary>
    public static List<Door> ReadAll(string text) {
        List<Door> all = [];
        foreach (string line in text.Split('\n')) {
            string[] words = line.Split('#')[0].Split((char[]?)null, StringSplitOptions.RemoveEmptyEntries);
            float[] values = [.. words.Where(static word => word != "shuts")
                .Select(static word => float.TryParse(word, CultureInfo.InvariantCulture, out float value) ? value : float.NaN)];
            if (values.Length is 4 or 5 && values.All(float.IsFinite)) {
                all.Add(new((int)values[0], new(values[1], values[2], values[3]), values.ElementAtOrDefault(4)));
            } else if (words.Length > 0) Log.Error($"a door is missing: \"{line.Trim()}\" is no number and place of the form 1 x y z");
        }
        return all;
    }
}
