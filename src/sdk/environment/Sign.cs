/*
 * Signs a text by its MD5 from CryptoUtil, adding nothing to it.
 */
namespace Zk;

public static class Sign {
    public static string GetSign(string value) => CryptoUtil.GetMD5(value);
}
