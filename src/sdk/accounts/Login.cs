using System.Net;
using System.Net.Sockets;

namespace Zk;

/// <summary>A way to sign in. This one leaves the work to the platform's module of the same name; others have a class of their own.</summary>
public class Login {
    public const string FUN_NAME = "login";

    /// <summary>Secret: what pages for the sign-in are told, and what they answer.</summary>
    public static string SignKey => SdkSettings.LoginKey;

    /// <summary>What the player has typed; none when there was nothing to type.</summary>
    public Dictionary<string, string>? extraInfo;
    public LoginType loginType;

    /// <summary>Finds out who the player is, now or later.</summary>
    public virtual void DoLogin(LoginChannel channel, bool clearToken) {
        if (clearToken) ZkSDKLogin.Forget();
        if (IsConfigValid()) ZkSDKLogin.AskModule(channel.GetSdkId());
        else Fail(ResultCode.ERROR, "Config Error");
    }

    public virtual bool IsConfigValid() => true;

    /// <summary>Takes what the platform's module has found out.</summary>
    public virtual void OnAuthResult(LoginChannel channel, ZkSDKBaseRet result) {
        var proof = result.IsSuccess() ? SdkJson.Read<LoginData>(result.data!) : null;
        if (proof is { IsAvailable: true }) {
            ZkSDKLogin.OnAuthSuccess(channel, proof);
            return;
        }
        string reason = result.IsSuccess() ? "result loginData is not available" : "result IsFailed";
        Log.E("Login", $"{channel}: {reason}, code: {result.code}, msg: {result.msg}");
        ZkSDKLogin.OnAuthFailed(channel, "1", reason, "");
        ZkSDKLogin.OnLoginRet(result.IsSuccess() ? ResultCode.ERROR : result.code, result.msg ?? "", result.data ?? "", loginType);
    }

    public virtual bool ShouldShowInWeb() => false;

    /// <summary>A port of this machine that was free a moment ago.</summary>
    public static int GetRandomUnusedPort() {
        using var listener = new TcpListener(IPAddress.Loopback, 0);
        listener.Start();
        int port = ((IPEndPoint)listener.LocalEndpoint).Port;
        Log.I("login", $"GetRandomUnusedPort:{port}");
        return port;
    }

    /// <summary>Ends this sign-in or bind.</summary>
    protected void Fail(long code, string message) => ZkSDKLogin.Refuse(code, message, loginType);

    /// <summary>A value that the player has typed; empty when there is none.</summary>
    protected string Typed(string key) => extraInfo?.GetValueOrDefault(key) ?? "";
}
