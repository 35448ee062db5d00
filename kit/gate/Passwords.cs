/*
 * Makes and checks password hashes kept as salt and hash in Base64, with a space between; both
 * ways go through Hash and its one shared Rounds.
 */
using System.Net;
using System.Security.Cryptography;
using Kit;

namespace Gate;

/// <summary>
/// Passwords as they are kept: a salt and a slow hash, from which nobody finds them.
/// </summary>
static class Passwords {
    /// <summary>
    /// Rounds and HashSize aren't kept with a hash: changing either makes all older ones fail.
    /// SaltSize may change.
    /// </summary>
    const int Rounds = 200_000, SaltSize = 16, HashSize = 32, MostWaiting = 50;

    static readonly Rounds work = new(MostWaiting);

    public static async Task<string> Keep(string password, IPAddress from) {
        byte[] salt = RandomNumberGenerator.GetBytes(SaltSize);
        return $"{Convert.ToBase64String(salt)} {Convert.ToBase64String(await Hash(password, salt, from))}";
    }

    public static async Task<bool> Fits(string password, string kept, IPAddress from) {
        string[] parts = kept.Split(' ');
        // Base64 has no spaces, so the split is unambiguous.
        return CryptographicOperations.FixedTimeEquals(await Hash(password, Convert.FromBase64String(parts[0]), from), Convert.FromBase64String(parts[1]));
    }

    static Task<byte[]> Hash(string password, byte[] salt, IPAddress from) =>
        work.Do(from, () => Rfc2898DeriveBytes.Pbkdf2(password, salt, Rounds, HashAlgorithmName.SHA256, HashSize));
}
