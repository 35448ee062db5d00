using System.Globalization;

namespace Brenk.Common.Security;

/// <summary>Changes bytes in place, or takes them into a digest. For one thread at a time.</summary>
public abstract class Security {
    static readonly Dictionary<string, Security> map = new(StringComparer.Ordinal) {
        ["RANDOM"] = new Random(), ["NULLSECURITY"] = new NullSecurity(), ["ARCFOURSECURITY"] = new ARCFourSecurity(),
        ["MD5HASH"] = new MD5Hash(), ["HMAC_MD5HASH"] = new HMAC_MD5Hash(),
        ["COMPRESSARCFOURSECURITY"] = new CompressARCFourSecurity(),
        ["DECOMPRESSARCFOURSECURITY"] = new DecompressARCFourSecurity(), ["DECOMPRESSSECURITY"] = new DecompressSecurity()
    };

    /// <summary>The number of its kind.</summary>
    public abstract int type { get; }

    /// <summary>A new one by its name, in any letters, or by its number as text. What nobody knows changes nothing.</summary>
    public static Security Create(string name) {
        name = name.ToUpperInvariant();
        var known = map.GetValueOrDefault(name) ?? map.Values.FirstOrDefault(s => s.type.ToString(CultureInfo.InvariantCulture) == name);
        return known == null ? new NullSecurity() : (Security)known.Clone();
    }

    public static Security Create(int type) => Create(type.ToString(CultureInfo.InvariantCulture));

    public abstract object Clone();
    public virtual void SetParameter(Octets octets) { }
    public virtual void GetParameter(Octets octets) { }
    public virtual Octets Update(Octets octets) => octets;
    public virtual Octets Final(Octets octets) => octets;
}
