/*
 * Turns Connect and Disconnect into calls of the service, and its answers into codes in
 * m_kNotifyQueue, which Poll takes out for the scripts. While a logout has no answer yet,
 * logoutsInFlight is above 0 and Connect puts the login by; OnLogout starts it when the last
 * answer is in. Each login sent raises m_iSessionGeneration, and a logout carries the number it
 * was asked under, to be compared when its answer comes.
 */
using Engine;
using Vexmoor;

namespace Client.Chat;

// Logins and logouts overtake each other; the last wish of the scripts counts.
public sealed unsafe partial class TencentImAdapter {
    string m_kLoginUserId = "";
    string? m_kPendingLoginUserId, m_kPendingLoginUserSign;
    int m_iReConnectCount, m_iSessionGeneration, logoutsInFlight;

    public void Connect(string userId, string userSign) {
        m_kLoginUserId = userId;
        if (string.IsNullOrEmpty(userSign)) {
            GS_Debug.LogError(m_kLogTag + " UserSig is empty!");
            Notify(TIMErrorCode.LoginFailed);
            return;
        }
        // A later login replaces the one put by: Disconnect, Connect A, Connect B before the
        // answer leaves B alone to be sent.
        if (logoutsInFlight > 0) {
            (m_kPendingLoginUserId, m_kPendingLoginUserSign) = (userId, userSign);
            Log.Info("[Chat:LoginDeferred]");
            return;
        }
        m_kPendingLoginUserId = m_kPendingLoginUserSign = null;
        m_iSessionGeneration++;
        Log.Info("[Chat:LoginRequested]");
        var result = service.Login(userId, userSign, OnLogin);
        if (result == TIMResult.TIM_SUCC) PairedCallTracker.Enter("TIM.Login", true);
        else {
            GS_Debug.LogError("{0} Tencent IM Login call failed: {1}", m_kLogTag, result);
            Notify(TIMErrorCode.LoginFailed);
        }
    }

    void OnLogin(int code) {
        if (code == 0) {
            m_iReConnectCount = 0;
            Log.Info("[Chat:LoginResult] errorCode=0");
            GS_Debug.AddGreenLog("[Chat:ProviderDiagnostic]");
            Notify(TIMErrorCode.LoginSucc);
            return;
        }
        GS_Debug.LogError("[Chat:LoginResult] errorCode={0}", code);
        // Failures one to three in a row are told to the scripts; from the fourth on they stand in
        // the log alone, until a success sets the count back to 0.
        if (m_iReConnectCount >= m_iMaxReconnectCount) return;
        m_iReConnectCount++;
        Notify(TIMErrorCode.LoginFailed);
    }

    public void Disconnect() {
        PairedCallTracker.Leave("TIM.Login");
        m_kPendingLoginUserId = m_kPendingLoginUserSign = null;
        int generation = m_iSessionGeneration;
        logoutsInFlight++;
        Log.Info("[Chat:LogoutRequested]");
        service.Logout(code => OnLogout(code, generation));
    }

    void OnLogout(int code, int generation) {
        // With two logouts out and a login put by, the first answer brings 2 down to 1 and does
        // nothing more; the second brings 0 and logs in, without LogoutSucc.
        logoutsInFlight--;
        Log.Info($"[Chat:LogoutResult] errorCode={code}");
        if (generation != m_iSessionGeneration) {
            Log.Warning($"[Chat:LogoutStale] ignoring logout of generation {generation}; current generation is {m_iSessionGeneration}");
        } else if (m_kPendingLoginUserId is not { } user) {
            Notify(TIMErrorCode.LogoutSucc);
        } else if (logoutsInFlight == 0) {
            Log.Info("[Chat:LoginResumed]");
            Connect(user, m_kPendingLoginUserSign!);
        }
    }
}
