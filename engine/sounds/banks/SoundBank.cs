using Engine.Assets;

namespace Engine.Sounds;

/// <summary>A loaded bank.</summary>
sealed class SoundBank(uint id, string[] places, BankText text, Bundle bundle) {
    public readonly uint Id = id;
    public readonly BankText Text = text;
    public readonly Bundle Bundle = bundle;
    public readonly Dictionary<string, Samples> Samples = [];

    /// <summary>Where a streamed file lies.</summary>
    public string StreamOf(string file) => MediaFile(Array.Find(places, place => File.Exists(MediaFile(place, file))) ?? places[^1], file);

    /// <summary>Streamed files stand beside the banks, under the number of their name. Each language has its own.</summary>
    public static string MediaFile(string folder, string file) =>
        Path.Combine(folder, "Media", $"{Sound.IdOf(file)}{(Path.GetExtension(file).Equals(".ogg", StringComparison.OrdinalIgnoreCase) ? ".ogg" : ".wav")}");
}
