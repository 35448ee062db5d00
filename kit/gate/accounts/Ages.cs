using System.Text.Json.Nodes;

namespace Gate;

/// <summary>
/// What a game hears that asks how old its player is. In a town with keys of its own everybody is an adult. Elsewhere whose name begins with "young" must first
/// tell who she is, as to the office that some publishers ask; that is kept with her account. For any thread.
/// </summary>
sealed class Ages(AccountBook book) {
    public JsonObject Of(string user, string language) {
        bool? known = book.IsMinor(user);
        bool isMinor = known == true, isUnknown = known == null && IsAsked(user);
        return new JsonObject {
            ["id_card_check"] = !isUnknown, ["is_adult"] = !isUnknown && !isMinor, ["online_minutes"] = 0,
            ["force_logout"] = isUnknown, ["left_minutes"] = isMinor ? 60 : 0,
            ["msg"] = "", ["left_msg"] = isMinor ? TownWords.Find("TOWN_MINOR", language) : ""
        };
    }

    static bool IsAsked(string user) => !GateKey.IsOwn && user.StartsWith("young", StringComparison.OrdinalIgnoreCase);

    /// <summary>False when there is nobody with that name and number. One of 18 digits has a birthday in it, from the 7th to the 14th.</summary>
    public async Task<bool> Verify(string user, string name, string number) {
        if (name == "" || number.Length != 18 || !DateTime.TryParseExact(number.AsSpan(6, 8), "yyyyMMdd", null, 0, out DateTime birthday)) return false;
        if (IsAsked(user)) book.NoteAge(user, birthday > DateTime.Today.AddYears(-18));
        await book.Kept(user);
        return true;
    }
}
