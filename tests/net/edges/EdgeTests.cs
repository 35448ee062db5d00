/*
 * Checks which endpoints a policy lets through and which signed lists it accepts. Document writes
 * a list's text, Sign signs it with the key pair that all tests share, and Install hands both to a
 * policy at a fixed time and returns the reason for a refusal, or null. Since any text can be
 * signed afresh, a refusal can be traced to the one field that was changed. A policy starts from
 * its baseline and keeps a version, so the order of installs matters within a test.
 */
using System.Security.Cryptography;
using System.Text;
using Client.Net;
using TQ5.EdgeGuard;

namespace Client.Tests.Net;

public sealed class EdgeTests {
    static readonly RSA pair = RSA.Create(3072);
    /// <summary>
    /// The dates in the lists are set against this moment, so the results don't depend on the day
    /// of the run.
    /// </summary>
    static readonly DateTime now = new(2026, 10, 5, 12, 0, 0, DateTimeKind.Utc);
    static readonly string listed = EdgeDigest.Of("10.1.2.3", 7001)!;

    /// <summary>
    /// The last argument is the SHA-256 of the public key in lower-case hex, and the constructor
    /// compares the two.
    /// </summary>
    static EdgeSetVerifier Verifier(string keyId = "key") =>
        new("na", keyId, pair.ExportSubjectPublicKeyInfo(), Convert.ToHexStringLower(SHA256.HashData(pair.ExportSubjectPublicKeyInfo())));

    static string Document(
        long version = 5, string mode = "enforce", string published = "2026-10-01T00:00:00Z", string expires = "2027-10-01T00:00:00Z",
        string? edges = null) =>
        $"tq5-edge-set/v1\nregion=na\nkey_id=key\nversion={version}\npublished_utc={published}\nexpires_utc={expires}\nmode={mode}\n" +
        $"{edges ?? $"edge={listed}\n"}";

    /// <summary>
    /// The domain stands before the document in the signed bytes but not in the document itself, so
    /// a signature over the bare text would not match.
    /// </summary>
    static byte[] Sign(string document) =>
        pair.SignData(Encoding.ASCII.GetBytes(EdgeSetVerifier.Domain + document), HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1);

    static string? Install(EdgePolicy policy, string document, long floor = 1) {
        policy.Install(Encoding.ASCII.GetBytes(document), Sign(document), floor, now, out string? reason);
        return reason;
    }

    [Theory]
    [InlineData("10.1.2.3:7001", true)]
    [InlineData("[::ffff:10.1.2.3]:7001", true)]
    [InlineData("010.1.2.3:7001", false)]
    [InlineData("10.1.2.3:07001", false)]
    [InlineData("10.1.2.3:", false)]
    [InlineData("10.1.2.3:65537", false)]
    [InlineData("[fe80::1%3]:7001", false)]
    [InlineData("2001:db8::1:7001", false)]
    [InlineData("", false)]
    public void An_endpoint_has_one_form(string endpoint, bool isListed) {
        // The entry that is no digest is left out of the count. An IPv4 address mapped into IPv6
        // counts as the same endpoint, while leading zeros, a scope or missing brackets make the
        // text invalid, whatever it might mean.
        var policy = new EdgePolicy(null, [listed, "no digest"]);
        Assert.Equal((1, isListed), (policy.BaselineCount, policy.AdmitEndpoint(endpoint)));
        Assert.Equal(isListed ? (1, 0) : (0, 1), (policy.Admitted, policy.Refused));
    }

    [Fact]
    public void Only_a_newer_signed_list_takes_the_place_of_another() {
        var policy = new EdgePolicy(Verifier(), EdgeBaseline.Digests, EdgeMode.Observe);
        // Observe mode lets an unlisted endpoint in and only counts it. The list that is installed
        // next brings its own mode, enforce, and the same endpoint is then refused.
        Assert.True(policy.Admit("10.9.9.9", 1));
        Assert.Equal("TQ5_EDGE source=baseline version=0 mode=observe edges=26 admitted=0 refused=0 observed=1", policy.Describe());
        Assert.Null(Install(policy, Document(5)));
        // The version has to be higher than the installed one; the same one again is stale, though
        // its signature is right.
        Assert.Equal("stale", Install(policy, Document(5)));
        Assert.False(policy.Admit("10.9.9.9", 1));
        Assert.True(policy.Admit("10.1.2.3", 7001));
        Assert.Null(Install(policy, Document(6)));
        Assert.Equal("no_verifier", Install(new(null, null), Document()));

        string[] three = ["10.9.9.9:1", "10.1.2.3:7001", "?"], none = ["10.9.9.9:1"];
        // Entries that are refused or can't be read are left out. If nothing would remain, the
        // caller gets its own array back.
        Assert.Equal(["10.1.2.3:7001"], policy.Filter(three)!);
        Assert.Same(none, policy.Filter(none));         // something has to be tried, and is then refused
    }

    [Theory]
    [InlineData("play.example", "Play.example", 20000, true)]
    [InlineData("[::1]:7001", "::1", 7001, true)]
    [InlineData("play.example:7001", "play.example", 7002, false)]
    [InlineData("127.0.0.2", "127.0.0.1", 20000, false)]
    public void No_list_shuts_out_the_town_that_the_game_belongs_to(string town, string host, int port, bool isOwn) {
        // The address is static and has to be reset even when the assertion fails, or later tests
        // would see this town. Host names match in any case, and a town without a port matches at
        // 20000.
        WorldServer.Address = town;
        try { Assert.Equal(isOwn, WorldServer.IsOwn(host, port)); } finally { WorldServer.Address = null; }
    }

    /// <summary>
    /// Each list is signed after it has been changed, so the reason comes from its content and not
    /// from the signature. The limits are tested on both sides: 64 edges pass and 65 don't. From 1
    /// October 2026 to 5 November 2027 is 400 days, which is allowed, and one second more is not. A
    /// list may be published 9 minutes ahead of the clock but not 11, and it has expired at the
    /// very second it names.
    /// </summary>
    public static TheoryData<string, string?> Lists => new() {
        { Document(), null },
        { Document(edges: string.Concat(Enumerable.Range(0, 64).Select(i => $"edge={i:x20}\n"))), null },
        { Document(edges: string.Concat(Enumerable.Range(0, 65).Select(i => $"edge={i:x20}\n"))), "format" },
        { Document(edges: $"edge={listed}\nedge={listed}\n"), "format" },
        { Document().Replace("\n", "\r\n"), "format" },
        { Document().TrimEnd('\n'), "format" },
        { Document().Replace("=5", "=007"), "format" },
        { Document().Replace("/v1", "/v2"), "schema" },
        { Document(published: "2025-10-01T00:00:00Z"), "format" },
        { Document(expires: "2027-02-29T00:00:00Z"), "format" },
        { Document().Replace("=na", "=asia"), "region" },
        { Document().Replace("=key", "=other"), "key_id" },
        { Document(2), "version_floor" },
        { Document(expires: "2026-10-01T00:00:00Z"), "window" },
        { Document(expires: "2027-11-05T00:00:00Z"), null },
        { Document(expires: "2027-11-05T00:00:01Z"), "lifetime" },
        { Document(published: "2026-10-05T12:09:00Z"), null },
        { Document(published: "2026-10-05T12:11:00Z"), "not_yet_valid" },
        { Document(expires: "2026-10-05T12:00:00Z"), "expired" },
    };

    [Theory, MemberData(nameof(Lists))]
    public void A_list_is_right_in_every_way_or_not_taken(string document, string? reason) =>
        Assert.Equal(reason, Install(new(Verifier(), null), document, floor: 3));

    [Fact]
    public void Changed_bytes_and_other_keys_are_refused() {
        byte[] document = Encoding.ASCII.GetBytes(Document()), signature = Sign(Document());
        Assert.NotNull(Verifier().Verify(document, signature, 1, now, out _));
        // A 3072-bit key signs with 384 bytes; one byte less is refused for its size.
        Assert.Null(Verifier().Verify(document, signature[1..], 1, now, out string? reason));
        Assert.Equal("signature_size", reason);
        // This turns the o of region into an n. The reason is still the signature, so that is
        // checked before the fields are read.
        document[20] ^= 1;
        Verifier().Verify(document, signature, 1, now, out reason);
        Assert.Equal("signature", reason);
        // A digest that doesn't belong to the key, or a key id of 65 characters, already fails in
        // the constructor.
        Assert.Throws<ArgumentException>(() => new EdgeSetVerifier("na", "key", pair.ExportSubjectPublicKeyInfo(), new string('0', 64)));
        Assert.Throws<ArgumentException>(() => Verifier(new string('k', 65)));
    }
}
