using System.Net;
using System.Security.Cryptography;
using Kit;

namespace Gate;

/// <summary>
/// Passwords as they are kept: a salt and a slow hash, from which nobody finds them. That takes so long that whoever comes from where there were fewest lately
/// is first, and nobody has it done without end. Then it ends with a <see cref="TimeoutException"/>.
/// </summary>
sealed class Passwords {
    const int Rounds = 200_000, SaltSize = 16, HashSize = 32, MostWaiting = 50;

    readonly Shares done = new(most: 1500, inASecond: 3);                // a school can sign in at once
    readonly Rounds work;

    public Passwords() => work = new(MostWaiting, had: done.HadBy);

    public async Task<string> Keep(string password, IPAddress from) {
        byte[] salt = RandomNumberGenerator.GetBytes(SaltSize);
        return $"{Convert.ToBase64String(salt)} {Convert.ToBase64String(await Hash(password, salt, from))}";
    }

    public async Task<bool> Fits(string password, string kept, IPAddress from) {
        string[] parts = kept.Split(' ');
        return CryptographicOperations.FixedTimeEquals(await Hash(password, Convert.FromBase64String(parts[0]), from), Convert.FromBase64String(parts[1]));
    }

    Task<byte[]> Hash(string password, byte[] salt, IPAddress from) => !done.Take(from) ? throw new TimeoutException("too many passwords come from there")
        : work.Do(from, () => Rfc2898DeriveBytes.Pbkdf2(password, salt, Rounds, HashAlgorithmName.SHA256, HashSize));
}
