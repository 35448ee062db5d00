namespace ZkNetProbe;

/// <summary>A component that examines connections for its vendor, and tells the game what it found. Its callbacks come on any thread.</summary>
public interface INetworkAnalysis {
    void Initialize(Credentials credentials);
    /// <summary>New ones, at any time.</summary>
    void SetCredentials(Credentials credentials);
    /// <summary>Hears the name of a feature, and what its vendor says to the credentials.</summary>
    void RegisterCredentialsCallback(Action<string, string> callback);
    void SetUserInfo(User user);
    /// <summary>Every request is answered once.</summary>
    void Send(Request request);

    /// <summary>What its vendor lets it in with. Key and token are short-lived secrets.</summary>
    public sealed record Credentials(string Project = "", string DeviceId = "",
        string AccessKeyId = "", string AccessKeySecret = "", string SecurityToken = "");

    public sealed record User(string Uid, Dictionary<string, string> Ext);

    /// <summary>What is examined: an address of the web for <see cref="Kind.HTTP"/>, else a host.</summary>
    public sealed record Request(Kind Type, string Domain, Action<Answer> Complete, int Port = 0) {
        public int Size => 64;
        public int MaxTimes => 10;
        /// <summary>Milliseconds.</summary>
        public int Timeout => Type == Kind.HTTP ? 3000 : 2000;
        public int MaxTTL => 30;
        public int DownloadBytesLimit => 65536;
    }

    /// <summary>The content is JSON: one of the records whose names begin with "Ali".</summary>
    public sealed record Answer(Kind Type, string Content, string Error = "");

    public enum Kind { HTTP, PING, TCPPING, UDP, MTR, DNS, TAG, UNKNOWN }
}
