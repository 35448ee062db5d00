/*
 * Stores a bank's bytes with its platform, language and name, each replaced whole by its setter.
 */
using Engine;
using Engine.Assets;

namespace Client.Audio;

/// <summary>A bank file as an asset.</summary>
public sealed partial class AD_WwiseBankAsset : Asset {
    [Stored] public List<byte> data = [];
    [Stored] public string platform = "", language = "", bankName = "";

    /// <summary>
    /// Copies into a new list, so later changes to the caller's array don't reach it.
    /// </summary>
    public void SetData(byte[] bytes) => data = [.. bytes];
    public void SetPlatform(string platform) => this.platform = platform;
    public void SetLanguage(string language) => this.language = language;
    public void SetBankName(string bankName) => this.bankName = bankName;
}
