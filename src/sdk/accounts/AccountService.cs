using System.Security.Cryptography;
using System.Text;

namespace Zk;

/// <summary>
/// The accounts that have signed in on this device, for each host of the platform's services.
/// Their tokens can only be read with a key that is kept elsewhere.
/// </summary>
public sealed class AccountService : SqliteService<Account> {
    const string KeyName = "ZkAccountKey";

    public override string DbName() => CryptoUtil.Encode(Env.apiHost + "ZkAccount").Replace('/', '_');

    public override void InsertOrReplaceModel(Account model) => base.InsertOrReplaceModel(Sealed(model));
    public override void InsertModel(Account model) => base.InsertModel(Sealed(model));
    public override void UpdateModel(Account model) => base.UpdateModel(Sealed(model));

    public override IEnumerable<Account> QueryAll() => base.QueryAll().Select(Opened);

    /// <summary>Up to that many, the last one first.</summary>
    public List<Account> QueryWithCount(int count) => Query("ORDER BY \"lastLoginTime\" DESC LIMIT $0", Math.Max(count, 0)).ConvertAll(Opened);

    static Account Sealed(Account account) => With(account, string.IsNullOrEmpty(account.token) ? account.token : Seal(account.token));

    static Account Opened(Account account) => With(account, string.IsNullOrEmpty(account.token) ? account.token : Unseal(account.token));

    static Account With(Account account, string? token) => new() {
        accountId = account.accountId, token = token, name = account.name, lastLoginTime = account.lastLoginTime, channel = account.channel
    };

    static string Seal(string token) {
        byte[] plain = Encoding.UTF8.GetBytes(token), whole = new byte[12 + 16 + plain.Length];
        RandomNumberGenerator.Fill(whole.AsSpan(0, 12));
        using var aes = new AesGcm(Key(), 16);
        aes.Encrypt(whole.AsSpan(0, 12), plain, whole.AsSpan(28), whole.AsSpan(12, 16));
        return Convert.ToBase64String(whole);
    }

    // Empty for what was written with another key: the account is still known, but signs in anew.
    static string Unseal(string text) {
        try {
            byte[] whole = Convert.FromBase64String(text), plain = new byte[Math.Max(whole.Length - 28, 0)];
            using var aes = new AesGcm(Key(), 16);
            aes.Decrypt(whole.AsSpan(0, 12), whole.AsSpan(28), whole.AsSpan(12, 16), plain);
            return Encoding.UTF8.GetString(plain);
        } catch (Exception e) when (e is FormatException or CryptographicException or ArgumentException) { return ""; }
    }

    static byte[] Key() {
        _ = PreferenceStore.Secrets.Keep(KeyName, static () => Convert.ToHexString(RandomNumberGenerator.GetBytes(32)), out string key);
        return Convert.FromHexString(key);
    }
}
