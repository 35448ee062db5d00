namespace Zk;

/// <summary>The ways to sign in. The names are those of the platform's modules, the numbers those of the servers.</summary>
public enum LoginChannel {
    Unknown = -1, Default = 0, GameCenter = 1, Google = 2, Guest = 3, Facebook = 4, Email = 5, FirebaseApple = 6,
    Twitter = 8, Line = 9, Account4399 = 10, PhoneNumber = 11, Apple = 12,
    Wechat = 13, QQ = 14, Account = 15, DouyinAndroid = 17, DouyinIOS = 19, Discord = 20, Huawei = 21, Kuaishou = 22, Fennix = 32
}
