using Kestrix.Common.Entity;
using Kestrix.Core;
using Kestrix.Logging;

namespace Kestrix.ClientForEngine;

/// <summary>The player's account and avatar, and the way from one back to the other.</summary>
public sealed partial class VexmoorClient {
    bool _isSwitching;
    ulong _switchingTimerID;
    ulong createAccountTimerID;

    /// <summary>The facade of the account's client, if it has no account yet. A client may also do without one, as in a world in this process.</summary>
    public static VexmoorClient? BindAccount(ClientAccount account) {
        if (FacadeOf(account) is not { } facade) return null;
        if (facade is { IsDisposed: false, _account: null }) {
            facade._mixedLoginToken = null;
            facade._account = account;
            return facade;
        }
        Log.Error("bind account failed");
        return null;
    }

    public static VexmoorClient? BindAvatar(ClientAvatar avatar) {
        if (FacadeOf(avatar) is not { } facade) return null;
        if (facade is { IsDisposed: false, _avatar: null }) {
            facade._avatar = avatar;
            return facade;
        }
        Log.Error("bind avatar failed");
        return null;
    }

    public static void UnbindAccount(ClientAccount account) {
        if (FacadeOf(account) is { } facade && facade._account == account) facade._account = null;
    }

    public static void UnbindAvatar(ClientAvatar avatar) {
        if (FacadeOf(avatar) is { } facade && facade._avatar == avatar) facade._avatar = null;
    }

    static VexmoorClient? FacadeOf(ClientEntity entity) => _gameClients.GetValueOrDefault(entity.GameClient);

    /// <summary>Asks the server to go from the avatar back to the account. False when that can't be asked now.</summary>
    public bool SwitchToAccount() {
        if (_avatar == null) {
            Log.Error("can't SwitchToAccount No Avatar");
            return false;
        }
        if (_isSwitching) {
            Log.Error("can't SwitchToAccount is Switching");
            return false;
        }
        _isSwitching = true;
        _switchingTimerID = TimerManager.Instance.AddTimer(TimeSpan.FromSeconds(5), _ => {
            _switchingTimerID = 0;
            _isSwitching = false;
            Log.Error("SwitchToAccount timeout, force reset");
        });
        _avatar.CallServer("SwitchToAccount");
        Log.Info("SwitchToAccount Start");
        return true;
    }

    /// <summary>The server has logged the avatar out.</summary>
    internal void OnSwitchToAccountCB() {
        StopTimer(ref _switchingTimerID);
        Log.Info("OnSwitchToAccountCB AvatarLogout");
        _gameClient.Unbind();
        StopTimer(ref createAccountTimerID);
        createAccountTimerID = TimerManager.Instance.AddTimer(TimeSpan.FromMilliseconds(600), _ => {
            createAccountTimerID = 0;
            _gameClient.CleanAllEntities();
            _gameClient.SwitchToAccount();
            Log.Info("SwitchToAccount CreateAccount");
        });
    }

    internal void OnGameSwitchToAccount() {
        Log.Info("SwitchToAccount Finished");
        OnSwitchToAccount.Tell();
        _isSwitching = false;
    }

    /// <summary>The way back to the account ends with the connection that it was on.</summary>
    void EndSwitching() {
        StopTimer(ref _switchingTimerID);
        StopTimer(ref createAccountTimerID);
        _isSwitching = false;
    }

    /// <summary>Logs the account out. False without one.</summary>
    public bool ExitAccount() {
        if (_account == null) {
            Log.Error("can't ExitAccount No Account");
            return false;
        }
        _account.CallServer("ExitAccount");
        _account.Destroy();
        Log.Info("ExitAccount");
        return true;
    }
}
