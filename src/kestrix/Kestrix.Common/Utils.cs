using System.Security.Cryptography;
using Kestrix.Logging;
using Kestrix.Protocol;
using Kestrix.Rpc;

namespace Kestrix.Common;

public static partial class Utils {
    // Lengths of the random bytes around the session key; the maxima are exclusive.
    public const int ENCRYPT_MIN_HEAD_PADDING_LENGTH = 5;
    public const int ENCRYPT_MAX_HEAD_PADDING_LENGTH = 20;
    public const int ENCRYPT_MIN_TAIL_PADDING_LENGTH = 13;
    public const int ENCRYPT_MAX_TAIL_PADDING_LENGTH = 30;

    /// <summary>Bytes of random seed for a session key.</summary>
    public const int SHA_LBLOCK = 16;

    const string s_chars = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789";

    /// <summary>The gate's RSA public key as PEM text. Comes with the configuration of a build, set before the first connect.</summary>
    public static string GatePublicKey { get; set; } = "";

    /// <summary>Without that key no gate lets anybody in. The log then says so.</summary>
    public static bool IsGateKeyReadable() {
        try {
            TLSUtils.ImportPublicKey(GatePublicKey).Dispose();
            return true;
        } catch (Exception e) when (e is ArgumentException or CryptographicException) {
            Log.Error($"the gates' public key is {(GatePublicKey == "" ? "missing" : "no key")}: "
                + $"{nameof(Utils)}.{nameof(GatePublicKey)} must hold its PEM text before the first connect; {e.Message}");
            return false;
        }
    }

    /// <summary>Makes a new session key, and the answer that carries it to the gate which sent the token.</summary>
    public static byte[] GenEncryptKeyFromToken(long requestToken, out byte[] sessionKey) {
        byte[] headPadding = RandomNumberGenerator.GetBytes(RandomNumberGenerator.GetInt32(ENCRYPT_MIN_HEAD_PADDING_LENGTH, ENCRYPT_MAX_HEAD_PADDING_LENGTH));
        byte[] tailPadding = RandomNumberGenerator.GetBytes(RandomNumberGenerator.GetInt32(ENCRYPT_MIN_TAIL_PADDING_LENGTH, ENCRYPT_MAX_TAIL_PADDING_LENGTH));
        sessionKey = SHA1.HashData(RandomNumberGenerator.GetBytes(SHA_LBLOCK));
        var message = new EncryptKey {
            HeadPadding = ByteString.CopyFrom(headPadding),
            Key = ByteString.CopyFrom(sessionKey),
            Token = requestToken,
            TailPadding = ByteString.CopyFrom(tailPadding),
        };
        using RSA gate = TLSUtils.ImportPublicKey(GatePublicKey);
        return gate.Encrypt(message.ToByteArray(), RSAEncryptionPadding.OaepSHA1);
    }

    public static bool AlmostEqual(float a, float b, float epsilon) => Math.Abs(a - b) < epsilon;

    /// <summary>Letters and digits that nobody can guess.</summary>
    public static string RandomString(int length) => RandomNumberGenerator.GetString(s_chars, length);

    /// <summary>"12_LoginService-3" and "LoginService7" are both instances of "LoginService".</summary>
    public static string ServiceTypeFromName(string? serviceName) {
        if (string.IsNullOrEmpty(serviceName)) return "";
        ReadOnlySpan<char> name = serviceName.AsSpan().TrimStart("0123456789_");
        int hyphen = name.IndexOf('-');
        if (hyphen >= 0) name = name[..hyphen];
        return name.TrimEnd("0123456789").ToString();
    }
}
