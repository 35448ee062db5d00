/*
 * Checks the reading of RSA public keys, the verification of signatures and the signed envelope
 * around a Lua hotfix. TestKeys supplies one real key pair for valid input, and each test then
 * alters a single thing and expects a refusal. The key parser refuses by exception, which Refusal
 * turns into a short reason, whereas Verify answers false and OpenEnvelope null.
 */
using System.Numerics;
using System.Security.Cryptography;
using System.Text;
using Tq5.Security;

namespace Security.Tests;

public sealed class KeyTests {
    /// <summary>
    /// Checks the type and code of the exception and cuts off the "KeyInvalid: " prefix, so that
    /// the tests compare only the reason. Anything else thrown, or nothing at all, fails the test.
    /// </summary>
    static string Refusal(Action read) {
        var refused = Assert.Throws<PatchManifestException>(read);
        Assert.Equal(PatchManifestError.KeyInvalid, refused.Code);
        return refused.Message["KeyInvalid: ".Length..];
    }

    [Fact]
    public void A_key_reads_the_same_however_its_lines_are_broken() {
        // Puts the whole base64 on one line, with the END marker directly behind it; a line break
        // remains only after each marker.
        string one = TestKeys.Pem.Replace("\n", "").Replace("KEY-----", "KEY-----\n");
        foreach (string text in new[] { TestKeys.Pem, TestKeys.Pem.Replace("\n", "\r\n"), "note\n" + one + "\nnote" }) {
            var key = RsaPublicKey.FromPem(text);
            Assert.Equal((TestKeys.Key.Modulus, new BigInteger(65537), 3072, 384), (key.Modulus, key.Exponent, key.ModulusBits, key.ModulusBytes));
            Assert.Equal(SHA256.HashData(TestKeys.Der), key.SpkiSha256);
        }
        Assert.Equal("no PEM", Refusal(static () => RsaPublicKey.FromPem(null)));
        Assert.Equal("bad base64", Refusal(static () => RsaPublicKey.FromPem(TestKeys.Pem.Replace("KEY-----\n", "KEY-----\n!"))));
        string[] parts = TestKeys.Pem.Split('\n');
        // Reversing the lines puts the END marker before BEGIN. The next case changes only the
        // label and keeps the base64, so the label alone must be enough for a refusal.
        Assert.Equal("not a SubjectPublicKeyInfo PEM", Refusal(() => RsaPublicKey.FromPem(string.Join('\n', parts.Reverse()))));
        Assert.Equal("not a SubjectPublicKeyInfo PEM", Refusal(static () => RsaPublicKey.FromPem(TestKeys.Pem.Replace("PUBLIC", "RSA PUBLIC"))));
    }

    // A key of few bytes, in which every part can be wrong by itself.
    const string Head = "300d06092a864886f70d0101010500";

    /// <summary>
    /// The first row is accepted, and each other row spoils one part of it. Where bytes are added
    /// or removed inside, the enclosing lengths follow, so that the intended fault is reached and
    /// not a length error before it: one byte more in the algorithm turns 300d into 300e and the
    /// outer 301b into 301c. The tiny modulus 0x10f is accepted, so the parser itself sets no
    /// minimum key size that would exclude it.
    /// </summary>
    [Theory]
    [InlineData("301b" + Head + "030a00" + "30070202010f020103", "")]
    [InlineData("301b" + Head + "030a00" + "30070202010f020103" + "00", "trailing data")]
    [InlineData("", "tag")]
    [InlineData("30", "truncated")]
    [InlineData("3040" + Head, "truncated")]
    [InlineData("30811b" + Head + "030a00" + "30070202010f020103", "non-minimal length")]
    [InlineData("30840000001b" + Head + "030a00" + "30070202010f020103", "length form")]
    [InlineData("3080" + Head + "030a00" + "30070202010f020103", "length form")]
    [InlineData("301b" + "300d06092a864886f70d0101020500" + "030a00" + "30070202010f020103", "not rsaEncryption")]
    [InlineData("301c" + "300e06092a864886f70d010101050100" + "030a00" + "30070202010f020103", "parameters not NULL")]
    [InlineData("301b" + Head + "030a01" + "30070202010f020103", "unused bits")]
    [InlineData("301b" + Head + "030a00" + "30070202000f020103", "non-minimal integer")]
    [InlineData("301b" + Head + "030a00" + "30070202810f020103", "negative integer")]
    [InlineData("3019" + Head + "030800" + "30050200020103", "empty integer")]
    [InlineData("301b" + Head + "030a00" + "300702020110020103", "modulus")]
    [InlineData("301b" + Head + "030a00" + "30070202010f020101", "exponent")]
    [InlineData("301b" + Head + "030a00" + "30070202010f020104", "exponent")]
    public void A_key_has_one_valid_form(string hex, string fault) {
        byte[] der = Convert.FromHexString(hex);
        if (fault.Length == 0) Assert.Equal((0x10f, 3), ((int)RsaPublicKey.FromSpkiDer(der).Modulus, (int)RsaPublicKey.FromSpkiDer(der).Exponent));
        else Assert.Equal(fault, Refusal(() => RsaPublicKey.FromSpkiDer(der)));
    }

    [Fact]
    public void Only_the_right_signature_verifies() {
        byte[] message = "a lantern"u8.ToArray(), signature = TestKeys.Sign(message);
        Assert.True(RsaPkcs1Sha256.Verify(TestKeys.Key, message, signature));
        Assert.False(RsaPkcs1Sha256.Verify(TestKeys.Key, "A lantern"u8.ToArray(), signature));
        Assert.False(RsaPkcs1Sha256.Verify(TestKeys.Key, message, [.. signature[..^1], (byte)(signature[^1] ^ 1)]));
        // A leading zero leaves the number the same but makes 385 bytes of 384; the length has to
        // match exactly.
        Assert.False(RsaPkcs1Sha256.Verify(TestKeys.Key, message, [0, .. signature]));
        Assert.False(RsaPkcs1Sha256.Verify(TestKeys.Key, message, null));
        Assert.False(RsaPkcs1Sha256.Verify(null, message, signature));
        // The same signature with the modulus added is another number that would decode to the same message.
        var more = RsaPkcs1Sha256.Os2Ip(signature, 0, 384) + TestKeys.Key.Modulus;
        // Whether the sum still fits into 384 bytes depends on the key and signature of this run;
        // if it does not, there is no second form to test.
        if (RsaPkcs1Sha256.TryI2Osp(more, 384, out byte[] second)) Assert.False(RsaPkcs1Sha256.Verify(TestKeys.Key, message, second));
        Assert.False(RsaPkcs1Sha256.Verify(TestKeys.Key, message, Enumerable.Repeat((byte)0xff, 384).ToArray()));
    }

    [Fact]
    public void A_hotfix_belongs_to_its_number() {
        byte[] chunk = "return 7"u8.ToArray();
        byte[] envelope = SignedLuaHotfix.WrapEnvelope(7, chunk, TestKeys.Sign(SignedLuaHotfix.SignedMessage(7, chunk)));
        // The number is part of the signed text, so a signature made for 7 cannot serve another
        // hotfix.
        Assert.Equal("tq5-lua-hotfix/v1\n7\nreturn 7", Encoding.ASCII.GetString(SignedLuaHotfix.SignedMessage(7, chunk)));
        Assert.Equal(chunk, SignedLuaHotfix.OpenEnvelope(TestKeys.Key, envelope, 0, out int number));
        Assert.Equal(7, number);
        Assert.NotNull(SignedLuaHotfix.OpenEnvelope(TestKeys.Key, envelope, 7, out _));
        // The argument after the envelope is the lowest number accepted: 0 and 7 let hotfix 7
        // through, 8 does not. A refusal also resets the out number to 0.
        Assert.Null(SignedLuaHotfix.OpenEnvelope(TestKeys.Key, envelope, 8, out number));
        Assert.Equal(0, number);
        // Each offset gets a fresh copy, so one changed byte must be enough. 7 ^ 15 = 8 makes the
        // envelope claim another number under the old signature.
        foreach (int at in new[] { 7, 8, 11, 12, 395, envelope.Length - 1 }) {
            byte[] changed = [.. envelope];
            changed[at] ^= 15;                          // the number becomes 8
            Assert.Null(SignedLuaHotfix.OpenEnvelope(TestKeys.Key, changed, 0, out _));
        }
        Assert.Null(SignedLuaHotfix.OpenEnvelope(TestKeys.Key, envelope[..395], 0, out _));
        // An empty chunk is valid and comes back as an empty array, which callers must tell from
        // the null of a refusal.
        byte[] nothing = SignedLuaHotfix.WrapEnvelope(1, [], TestKeys.Sign(SignedLuaHotfix.SignedMessage(1, [])));
        Assert.Equal([], SignedLuaHotfix.OpenEnvelope(TestKeys.Key, nothing, 1, out _)!);

        // This signature is correct for its own key and message, so the 2048-bit size is what is
        // left to refuse.
        using var small = RSA.Create(2048);
        var smallKey = RsaPublicKey.FromSpkiDer(small.ExportSubjectPublicKeyInfo());
        Assert.False(SignedLuaHotfix.Verify(smallKey, 7, chunk,
            small.SignData(SignedLuaHotfix.SignedMessage(7, chunk), HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1)));
    }
}
