/*
 * Plays the account of a new client in the tests and can make one chosen step of the login fail.
 * The hooks that call Slip do so before anything else, so a mistake strikes before the base has
 * done its part. Choice and Mistake are static: a test sets them for all accounts at once and has
 * to clear them again. Steps turns the overrides into test cases by reflection, so a new override
 * gets its cases by itself.
 */
using System.Reflection;
using System.Runtime.CompilerServices;
using Kestrix.Common;
using Kestrix.GameHost;

namespace GameHost.Tests.Players;

/// <summary>The door of a test's server. It throws out whoever is in already.</summary>
[EntityType(EntityTypeEnum.ServerAccount)]
public class Doorman(string? id) : BaseAccount(id) {
    /// <summary>
    /// Knock calls it by its name in a message, so a new name here has to be changed there too.
    /// </summary>
    [RpcMethod(RpcKind.CLIENT_ONLY)] public void Login(byte[] token) => HandleToken(token);

    /// <summary>Asks its player which figure it is to be, in place of taking the first.</summary>
    public static Action<Doorman, List<string>>? Choice { get; set; }

    /// <summary>The step in which the game has a mistake: it raises an error, or ends the account.</summary>
    public static (string Step, bool Ends)? Mistake { get; set; }

    /// <summary>
    /// The compiler fills in the name of the calling override, so the hooks pass nothing and a
    /// renamed hook still matches its case in Steps.
    /// </summary>
    void Slip([CallerMemberName] string step = "") {
        // The && binds before the ||. A mistake set for DisconnectClient strikes in DoLogin too;
        // one set for DoLogin leaves DisconnectClient alone.
        if (Mistake is not { } mistake || step != mistake.Step && (step, mistake.Step) != (nameof(DoLogin), nameof(DisconnectClient))) return;
        if (!mistake.Ends) throw new InvalidOperationException($"a mistake in {step}");
        // Destroy can lead to OnDestroy, which calls Slip again; without the check it would
        // destroy the account from within its own end.
        if (!IsEnding) Destroy(true);
    }

    /// <summary>All steps, for a new player and for a known one, with both kinds of mistakes.</summary>
    public sealed class Steps : TheoryData<string, bool, bool> {
        public Steps() {
            foreach (MethodInfo step in typeof(Doorman).GetMethods(BindingFlags.DeclaredOnly | BindingFlags.Public | BindingFlags.Instance)) {
                // A method that overrides nothing is its own base definition, which leaves out
                // Login.
                if (step.GetBaseDefinition() == step) continue;
                // Four cases for each step: DoLogin comes with (false, false), (false, true),
                // (true, false) and (true, true).
                foreach (bool isKnown in (bool[])[false, true]) {
                    Add(step.Name, isKnown, false);
                    Add(step.Name, isKnown, true);
                }
            }
        }
    }

    public override int CheckKick(LoginInfo loginInfo) => KickCheckResult.KICK;
    /// <summary>
    /// Choice must be set when this is called; EnableCustomAvatarCreating says yes under that same
    /// condition.
    /// </summary>
    public override void OnNotifySelectAvatar(List<string> avatarIds) => Choice!(this, avatarIds);

    public override bool EnableCustomAvatarCreating() {
        Slip();
        return Choice != null;
    }

    public override bool IsClusterCanLogin(int clusterId) {
        Slip();
        return true;
    }

    public override void NotifyQueueFinished() => Slip();

    public override void OnBecomePlayer() {
        Slip();
        base.OnBecomePlayer();
    }

    public override void SetLoginPhase(int phase) {
        Slip();
        base.SetLoginPhase(phase);
    }

    public override void HandleLogin(string username, byte[] token) {
        Slip();
        base.HandleLogin(username, token);
    }

    public override void LoginVerify(bool afterKick) {
        Slip();
        base.LoginVerify(afterKick);
    }

    public override void HandleLoginResponse(LoginResponse resp) {
        Slip();
        base.HandleLoginResponse(resp);
    }

    public override void LoginToQueue(string username) {
        Slip();
        base.LoginToQueue(username);
    }

    public override void QueryLoginQueue(string username) {
        Slip();
        base.QueryLoginQueue(username);
    }

    public override void DoLogin() {
        Slip();
        base.DoLogin();
    }

    public override void CreateAccount() {
        Slip();
        base.CreateAccount();
    }

    public override void OnSelectAvatar() {
        Slip();
        base.OnSelectAvatar();
    }

    public override void SelectAvatar(string avatarId) {
        Slip();
        base.SelectAvatar(avatarId);
    }

    public override void CreateAvatar(Action<bool, string?, string, string?>? complete, Action<BaseAvatar>? initializer) {
        Slip();
        base.CreateAvatar(complete, initializer);
    }

    public override void DoCreateAvatar(string username, int uid, Action<bool, string?, string, string?>? complete, Action<BaseAvatar>? initializer) {
        Slip();
        base.DoCreateAvatar(username, uid, complete, initializer);
    }

    public override void UpdateAccount(string username, string avatarId, Action<bool, string?>? complete) {
        Slip();
        base.UpdateAccount(username, avatarId, complete);
    }

    public override void DisconnectClient(DisconnectClientReason reason, byte[]? customData) {
        Slip();
        base.DisconnectClient(reason, customData);
    }

    public override void OnDestroy(bool writeDb, EntityDestroyReason reason) {
        Slip();
        base.OnDestroy(writeDb, reason);
    }
}
