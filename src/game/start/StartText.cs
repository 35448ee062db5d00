using System.Globalization;
using Client.Base;

namespace Client.Game;

/// <summary>What players read while there is no game yet: a key of <see cref="StartWords"/> with what it is filled with, or a text as it is.</summary>
public sealed record StartText(string Key, params object[] Parts) {
    /// <summary>In the player's language. Main thread.</summary>
    public string Shown => Fill(StartWords.Find(Key));

    /// <summary>In English, for the log.</summary>
    public override string ToString() => Fill(StartWords.FindEnglish(Key));

    string Fill(string? text) => text == null || Parts.Length == 0 ? text ?? Key : string.Format(CultureInfo.InvariantCulture, text, Parts);

    public static implicit operator StartText(string text) => new(text);
}
