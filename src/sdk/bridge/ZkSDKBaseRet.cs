namespace Zk;

/// <summary>What a module of the platform answers.</summary>
public class ZkSDKBaseRet {
    public long code;
    public string? msg;
    /// <summary>Mostly JSON, for whoever has asked.</summary>
    public string? data;
    /// <summary>The whole answer as it came. It may hold secrets.</summary>
    public string? originalStr;

    public ZkSDKBaseRet() { }

    public ZkSDKBaseRet(long code, string? msg, string? data) => (this.code, this.msg, this.data) = (code, msg, data);

    public bool IsSuccess() => code == ResultCode.SUCCESS && DataCheck();

    /// <summary>Message and data are there; they may be empty.</summary>
    public bool RetAvailable() => DataCheck();

    /// <summary>Message and data are there; they may be empty.</summary>
    public bool DataCheck() => msg != null && data != null;

    /// <summary>Copies the answer into one that holds more.</summary>
    public void Transform<T>(ref T target) where T : ZkSDKBaseRet => (target.code, target.msg, target.data) = (code, msg, data);

    public override string ToString() => $"code: {code}, msg: {msg}, data: {data}";
}
