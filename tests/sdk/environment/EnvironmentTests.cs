/*
 * Pins down the small functions that other services build on: the form of host names, where
 * settings come from, ciphers and codings, and what is said about the device. The tests call
 * static methods and compare the results with fixed values, without running frames. Env keeps its
 * settings in static state, so the second InitSDKConfig in a test works on top of the first.
 */
using Engine.Tests;
using Zk;

namespace Client.Tests.Sdk;

/// <summary>Settings, codings and facts that the platform's services begin with.</summary>
public sealed class EnvironmentTests : EngineTest {
    /// <summary>
    /// One leading http or https goes, in any case of letters, with outer blanks and closing
    /// slashes; a second scheme stays. Another scheme, blank text and null come back unchanged.
    /// </summary>
    [Theory]
    [InlineData("  HTTPS://api.test// ", "api.test")]
    [InlineData("http://https://x", "https://x")]
    [InlineData("ftp://x", "ftp://x")]
    [InlineData("  ", "  ")]
    [InlineData(null, null)]
    public void Hosts_have_one_form(string? written, string? host) => Assert.Equal(host, StringUtils.NormalizeHost(written));

    [Fact]
    public void What_the_caller_gives_stands_over_the_settings_of_the_build() {
        Env.InitSDKConfig("""{ "gameCode": "g", "apiHost": "a", "region": 7 }""");
        // Numbers in the JSON are read as text. A setting that was not given is null as a field,
        // but GetConfig answers with an empty text for an unknown name.
        Assert.Equal(("g", "a", "7", null, ""), (Env.gameCode, Env.apiHost, Env.region, Env.webHost, Env.GetConfig("none")));
        // Zero is a value and becomes "0", null becomes an empty text, and a blank host becomes
        // null. The host loses its scheme but keeps its capital letter.
        Env.InitSDKConfig(new Dictionary<string, object?> { ["gameCode"] = 0, ["packageCode"] = null, ["apiHost"] = " HTTPS://Api.test/ ", ["webHost"] = " " });
        Assert.Equal(("0", "", "Api.test", null), (Env.gameCode, Env.packageCode, Env.apiHost, Env.webHost));
    }

    [Fact]
    public void Ciphers_and_codings_are_those_of_the_servers() {
        Assert.Equal("D41D8CD98F00B204E9800998ECF8427E", CryptoUtil.GetMD5(""));
        // The URL alphabet has - and _ for 62 and 63. Three characters carry 18 bits: two bytes
        // and two spare bits, with no padding sign needed.
        Assert.Equal([0xfb, 0xff], CryptoUtil.Base64Decode("-_8"));
        Assert.Equal("-_8", CryptoUtil.Base64urlencodeNoPadding([0xfb, 0xff]));
        Assert.Equal("0aff", CryptoUtil.ByteArrayToHexString(CryptoUtil.HexStringToByteArray("0aFF")));
        // Encrypting brings a key to 32 characters by adding zeros or cutting. Decrypting with the
        // key prepared by hand proves that rule, for a short key and for one of 40.
        foreach (string key in (string[])["short", new string('k', 40)])
            Assert.Equal("Grüße", CryptoUtil.AesDecrypt(CryptoUtil.AesEncrypt("Grüße", key), key.PadRight(32, '0')[..32]));
        // PKCS7 padding adds a whole block when there is nothing to fill, so empty text gives 16
        // bytes. For the same reason 15 bytes can't be a cipher text.
        Assert.Equal(16, CryptoUtil.AesEncrypt("", "k").Length);
        Assert.Throws<System.Security.Cryptography.CryptographicException>(() => CryptoUtil.AesDecrypt(new byte[15], "k"));
    }

    /// <summary>
    /// Either fact is enough: the first row has no model, and the other two share a processor, so
    /// there the model decides.
    /// </summary>
    [Theory]
    [InlineData("Intel(R) Atom", "", true)]
    [InlineData("ARM64", "SDK_GPHONE64_ARM64", true)]
    [InlineData("ARM64", "Phone 8", false)]
    public void Phones_that_are_none_are_known(string processor, string model, bool isEmulator) =>
        Assert.Equal(isEmulator, DeviceTools.LooksLikeEmulator(processor, model));

    /// <summary>
    /// The lookup minds capital letters. An id that isn't in the table is returned as it is, and an
    /// empty one becomes "unknown".
    /// </summary>
    [Theory]
    [InlineData("iPhone3,2", "iPhone 4")]
    [InlineData("iPad13,19", "iPad 10th Gen")]
    [InlineData("x86_64", "iPhone Simulator")]
    [InlineData("iphone1,1", "iphone1,1")]
    [InlineData("", "unknown")]
    public void Models_have_the_names_of_the_shops(string id, string name) => Assert.Equal(name, DeviceTools.ParseDeviceModel(id));

    [Fact]
    public void The_record_of_the_device_is_whole() {
        string record = SdkJson.Write(DeviceTools.GetAllDevicesParam());
        Assert.Contains("\"device_id\":\"" + DeviceTools.GetDeviceId(), record);
        // The id stands in the record as it is, so its 32 capital hex digits need no escaping in
        // JSON.
        Assert.Matches("^[0-9A-F]{32}$", DeviceTools.GetDeviceId());
        Assert.Matches(@"^[+-]\d\d:\d\d$", DateTool.TimeZoneOffsetString());
    }
}
