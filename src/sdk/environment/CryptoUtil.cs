using System.Security.Cryptography;
using System.Text;

namespace Zk;

/// <summary>Digests, ciphers and codings in the forms that the platform's servers expect.</summary>
public static class CryptoUtil {
    const int KeyLength = 32;

    /// <summary>Upper-case hexadecimal.</summary>
    public static string GetMD5(string s) => Convert.ToHexString(MD5.HashData(Encoding.UTF8.GetBytes(s)));

    public static byte[] Sha256(string inputStirng) => SHA256.HashData(Encoding.UTF8.GetBytes(inputStirng));

    /// <summary>Lower-case hexadecimal; empty when the file is missing or can't be read.</summary>
    public static async Task<string> ComputeFileSha1Async(string filePath) {
        if (!File.Exists(filePath)) return "";
        try {
            using var file = File.OpenRead(filePath);
            using var sha1 = SHA1.Create();
            return ByteArrayToHexString(await sha1.ComputeAsync(file));
        } catch (Exception e) {
            Log.E("ComputeFileSha1Async error" + e.Message);
            return "";
        }
    }

    public static string Base64Encode(byte[] bytes) => Convert.ToBase64String(bytes);

    /// <summary>The UTF-8 bytes of a text in Base64.</summary>
    public static string Encode(string s) => Base64Encode(Encoding.UTF8.GetBytes(s));

    /// <summary>Reads both forms of Base64, with or without its padding.</summary>
    public static byte[] Base64Decode(string data) {
        string plain = data.Replace('-', '+').Replace('_', '/');
        return Convert.FromBase64String(plain.PadRight((plain.Length + 3) / 4 * 4, '='));
    }

    /// <summary>The form for addresses.</summary>
    public static string Base64urlencodeNoPadding(byte[] buffer) => Base64Encode(buffer).Replace('+', '-').Replace('/', '_').TrimEnd('=');

    /// <summary>That many bytes by chance, in the form for addresses.</summary>
    public static string RandomBase64Url(uint length) => Base64urlencodeNoPadding(RandomNumberGenerator.GetBytes((int)length));

    /// <summary>Lower case.</summary>
    public static string ByteArrayToHexString(byte[] bytes) => Convert.ToHexStringLower(bytes);

    public static byte[] HexStringToByteArray(string hex) => Convert.FromHexString(hex);

    /// <summary>The key is a text, cut or filled up with "0" to 32 letters.</summary>
    public static byte[] AesEncrypt(string plainText, string key) {
        using var aes = Cipher(key);
        return aes.EncryptEcb(Encoding.UTF8.GetBytes(plainText), PaddingMode.PKCS7);
    }

    /// <summary>Throws a <see cref="CryptographicException"/> when the bytes were not made with this key.</summary>
    public static string AesDecrypt(byte[] cipherBytes, string key) {
        using var aes = Cipher(key);
        return Encoding.UTF8.GetString(aes.DecryptEcb(cipherBytes, PaddingMode.PKCS7));
    }

    static Aes Cipher(string key) {
        var aes = Aes.Create();
        aes.KeySize = KeyLength * 8;
        aes.Key = Encoding.UTF8.GetBytes(key.Length > KeyLength ? key[..KeyLength] : key.PadRight(KeyLength, '0'));
        return aes;
    }
}
