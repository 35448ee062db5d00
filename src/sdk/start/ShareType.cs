namespace Zk;

/// <summary>Where something can be shared. The names are those of the platform's modules.</summary>
public enum ShareType { Facebook = 0, Instagram = 1, Telegram = 2, WhatsApp = 3, Line = 4, Wechat = 5, QQ = 6, Weibo = 7 }
