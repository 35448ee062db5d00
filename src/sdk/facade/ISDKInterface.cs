namespace Client.Sdk;

/// <summary>What a game needs of a platform: sign-in, permissions, room on the disk. The records are what scripts get.</summary>
public abstract class ISDKInterface {
    public delegate void InitCallback(bool success);
    public delegate void LoginCallback(LoginCallbackInfo loginInfo);
    public delegate void BindCallback(BindCallbackInfo bindInfo);
    public delegate void LogoutCallback(bool success);
    public delegate void BatteryStateCallback(QorvBatteryState batteryState);
    public delegate void GetBindChannelCallback(QorvAccountBindChannels channelInfo);

    /// <summary>How a sign-in ended.</summary>
    public struct LoginCallbackInfo {
        public bool isSuccess;
        /// <summary>The account.</summary>
        public string? uid;
        /// <summary>Secret: lets the player into the game.</summary>
        public string? token;
        public string? name;
        public long code;
        /// <summary>Until when the account is locked.</summary>
        public long banTime;
        /// <summary>The way of signing in.</summary>
        public int loginType;

        public static LoginCallbackInfo DefaultError => new() { loginType = -1 };
    }

    /// <summary>How it ended when an account should get one more way to sign in.</summary>
    public struct BindCallbackInfo {
        public bool isSuccess;
        public string? uid;
        /// <summary>Secret: lets the player into the game.</summary>
        public string? token;
        public long code;
        public int loginType;

        public static BindCallbackInfo DefaultError => new() { code = 8003, loginType = -1 };
    }

    /// <summary>An account that has signed in on this device.</summary>
    public sealed class QorvAccount {
        public string? accountId, token, name, lastLoginTime;
        public int loginType;
    }

    /// <summary>The ways to sign in that an account has, and those that it could have.</summary>
    public struct QorvAccountBindChannels {
        public long resultCode;
        public string? accountId;
        public List<int>? bindedChannels, remainingChannels;
        public string? errorMsg;
    }

    /// <summary>The battery of the device.</summary>
    public struct QorvBatteryState {
        /// <summary>0 to 1; -1 when nobody knows.</summary>
        public float level;
        public bool isCharging;
    }

    public abstract void InitSDK(string sdkEnv, InitCallback? callback);
    public virtual void InitNativeSDK() { }
    public abstract void StartLogin(int loginType, bool useAuto, LoginCallback? callback);
    public abstract void BindAccount(int loginType, BindCallback? callback);
    public abstract void StartLogout(LogoutCallback? callback);
    /// <summary>Settings of the platform, if it has any of its own.</summary>
    public abstract object? GetSDKInitData();
    public abstract void OnStart();
    public abstract void ReqPermission(string permission);
    public virtual void CheckVersion() { }
    public virtual string GetAccountCountryCode() => throw new NotImplementedException("GetAccountCountryCode Not Implemented");
    public virtual void ReqStoragePermission() { }
    public virtual bool CheckStoragePermission() => true;
    public virtual bool ReqRecordAudioPermission() => true;
    /// <summary>Whether there is room for so many megabytes.</summary>
    public virtual bool CheckFreeDisk(int size) => true;
    public virtual void StartTraceroute(string url) { }
    public virtual string GetAreaCode() => "";
}
