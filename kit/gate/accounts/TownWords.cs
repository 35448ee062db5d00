using Client.Base;
using Engine;

namespace Gate;

/// <summary>What players read of a town's own server. It stands in content/builtin/start.txt, in each language of the game.</summary>
static class TownWords {
    const int Most = 8;                                 // languages that somebody can wish for

    static readonly Dictionary<string, Dictionary<string, string>> all = StartWords.Read(StartWords.Held());

    /// <summary>In the first of these languages that the game has. What that lacks is read in English.</summary>
    /// <param name="languages">One, as games name it, such as "de" or "german"; or several, as browsers do: "de-AT,de;q=0.9,en;q=0.8".</param>
    public static string Find(string key, string languages) {
        var own = languages.ToLowerInvariant().Split(',', Most).Select(static wish => wish.Split(';')[0].Trim())
            .Select(static name => all.GetValueOrDefault(name) ?? all.GetValueOrDefault(Machine.LanguageOf(name).ToLowerInvariant()))
            .FirstOrDefault(static words => words != null);
        return (own?.GetValueOrDefault(key) ?? all[StartWords.English].GetValueOrDefault(key, key)).Replace("{0}", Client.Game.Product.Name);
    }
}
