using System.Security.Cryptography;

namespace Gate;

/// <summary>
/// Passwords as they are kept: a salt and a slow hash, from which nobody finds them. One at a time is worked on, and never on the thread that carries
/// messages, so whoever guesses takes no more than a core.
/// </summary>
static class Passwords {
    const int Rounds = 200_000, SaltSize = 16, HashSize = 32, MostWaiting = 50;

    static readonly SemaphoreSlim turn = new(1);
    static int waiting;

    public static async Task<string> Keep(string password) {
        byte[] salt = RandomNumberGenerator.GetBytes(SaltSize);
        return $"{Convert.ToBase64String(salt)} {Convert.ToBase64String(await Hash(password, salt))}";
    }

    public static async Task<bool> Fits(string password, string kept) {
        string[] parts = kept.Split(' ');
        return CryptographicOperations.FixedTimeEquals(await Hash(password, Convert.FromBase64String(parts[0])), Convert.FromBase64String(parts[1]));
    }

    /// <summary>Throws a <see cref="TimeoutException"/> when too many wait already.</summary>
    static async Task<byte[]> Hash(string password, byte[] salt) {
        try {
            if (Interlocked.Increment(ref waiting) > MostWaiting) throw new TimeoutException("too many sign in at once");
            await turn.WaitAsync();
            try {
                return await Task.Run(() => Rfc2898DeriveBytes.Pbkdf2(password, salt, Rounds, HashAlgorithmName.SHA256, HashSize));
            } finally {
                turn.Release();
            }
        } finally {
            Interlocked.Decrement(ref waiting);
        }
    }
}
