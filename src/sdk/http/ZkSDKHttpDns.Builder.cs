namespace Zk;

public static partial class ZkSDKHttpDns {
    /// <summary>The account at the service, and how the module goes about it. Account and keys are secrets, and never logged.</summary>
    public sealed class Builder {
        public string? AccountId, SecretKey, AesSecretKey, RegionKey;
        public bool EnableCacheIp, EnableExpiredIp, PreResolveAfterNetWorkChanged;

        public Builder() { }

        public Builder(string? accountId, string? secretKey, string? aesSecretKey, string? regionKey,
            bool enableCacheIp, bool preResolveAfterNetWorkChanged, bool enableExpiredIp) {
            AccountId = accountId;
            SecretKey = secretKey;
            AesSecretKey = aesSecretKey;
            RegionKey = regionKey;
            EnableCacheIp = enableCacheIp;
            PreResolveAfterNetWorkChanged = preResolveAfterNetWorkChanged;
            EnableExpiredIp = enableExpiredIp;
        }

        public Builder SetAccountId(string? value) { AccountId = value; return this; }
        public Builder SetSecretKey(string? value) { SecretKey = value; return this; }
        public Builder SetAesSecretKey(string? value) { AesSecretKey = value; return this; }
        public Builder SetRegionKey(string? value) { RegionKey = value; return this; }
        /// <summary>Addresses are remembered.</summary>
        public Builder SetEnableCacheIp(bool value) { EnableCacheIp = value; return this; }
        /// <summary>They are used also when their time is over.</summary>
        public Builder SetEnableExpiredIp(bool value) { EnableExpiredIp = value; return this; }
        /// <summary>They are looked up anew in another network.</summary>
        public Builder SetPreResolveAfterNetWorkChanged(bool value) { PreResolveAfterNetWorkChanged = value; return this; }

        /// <summary>What the module is told, in this order.</summary>
        public Dictionary<string, string?> GetParams() {
            var values = new Dictionary<string, string?> { ["account_id"] = AccountId };
            (string, string?)[] keys = [("secret_key", SecretKey), ("aes_secret_key", AesSecretKey), ("region_key", RegionKey)];
            foreach (var (key, value) in keys) if (!string.IsNullOrEmpty(value)) values[key] = value;
            values["enable_cache_ip"] = EnableCacheIp.ToString();
            values["enable_expired_ip"] = EnableExpiredIp.ToString();
            values["pre_resolve_after_network_changed"] = PreResolveAfterNetWorkChanged.ToString();
            return values;
        }
    }
}
