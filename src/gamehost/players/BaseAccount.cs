/*
 * Logs a player in against a stored account document, keyed by the username, that lists the ids of
 * the player's figures. DoLogin finds the document or has CreateAccount insert one, and both then
 * go to OnSelectAvatar. With no figure on the list, CreateCharacter makes one, UpdateAccount
 * stores its id, and OnSelectAvatar runs again, now with something to select. Database answers
 * come later, in callbacks, so these check again that the account still lives and is in the
 * expected login phase before they go on.
 */
using Kestrix.Common;
using Kestrix.Logging;
using MongoDB.Bson;

namespace Kestrix.GameHost;

/// <summary>An account with a stored list of its figures. It takes the first one, or makes it.</summary>
public class BaseAccount : BaseCustomAccount {
    /// <summary>
    /// Also the field name in the stored documents: with another value, existing accounts would
    /// lack the field, and OnSelectAvatar would end them.
    /// </summary>
    public const string AVATARS_KEY = "avatars";

    readonly List<string> _avatarIdList = [];
    BsonDocument? _accountDoc; // our own copy: a store in this process hands out the document itself

    public BaseAccount(string? id) : base(id) => _isCustomAccount = false;

    public override void DoLogin() {
        var query = new BsonDocument("_id", GetUsername());
        DbFindDoc(GameServer.DatabaseName, GlobalConst.ACCOUNT_COLLECTION, query, null, (ok, message, documents) => OrEnd(() => {
            if (IsDestroyed()) return;
            if (CurrentLoginPhase != LoginPhase.LOGIN) {
                Log.Warn($"{this} find account callback, but phase is in {CurrentLoginPhase}");
                return;
            }
            // No list at all means that the search itself failed, and an account created then
            // could clash with one that exists. A list with ok false passes on and counts as
            // nothing found: (false, []) leads to CreateAccount, (false, null) to the end.
            if (documents == null) {
                Log.Error($"Account DbFindDoc, status: {ok}, msg: {message}");
                End(DisconnectClientReason.CRITICAL_DB_ERROR);
                return;
            }
            // A store may also say that it found nothing by failing with a list.
            BsonDocument? found = ok ? documents.FirstOrDefault() : null;
            Log.Info($"Account DbFindDoc, status: {ok}, doc count: {(found == null ? 0 : documents.Count)}");
            if (found == null) {
                Log.Info($"{this} find no account info, create new account for player.");
                CreateAccount();
            } else {
                _accountDoc = (BsonDocument)found.DeepClone();
                SetLoginPhase(LoginPhase.ACCOUNT_INFO_LOADED);
                OnSelectAvatar();
            }
        }));
    }

    public virtual void CreateAccount() {
        var account = new BsonDocument { { "_id", GetUsername() }, { AVATARS_KEY, new BsonArray() } };
        // The store gets a clone, so that ids added to the account later don't change a document
        // that it may keep.
        DbInsertOneDoc(GameServer.DatabaseName, GlobalConst.ACCOUNT_COLLECTION, (BsonDocument)account.DeepClone(), null, (ok, _, _) => OrEnd(() => {
            if (IsDestroyed()) return;
            if (!ok) {
                Log.Error($"{this} create account in database failed");
                End(DisconnectClientReason.CRITICAL_DB_ERROR);
            } else if (CurrentLoginPhase != LoginPhase.LOGIN) {
                Log.Error($"{this} create account in database succeed, but phase is in {CurrentLoginPhase}");
                End(DisconnectClientReason.INVALID_ACCOUNT_STATUS);
            } else {
                Log.Info($"{this} create account in database succeed");
                // Phase and document are both set before OnSelectAvatar, which turns back in
                // another phase and ends the account without a document.
                SetLoginPhase(LoginPhase.ACCOUNT_INFO_LOADED);
                _accountDoc = account;
                OnSelectAvatar();
            }
        }));
    }

    /// <summary>Chooses among the account's figures, or lets the player choose.</summary>
    public virtual void OnSelectAvatar() {
        if (_accountDoc == null) {
            Log.Error($"{this} account doc not found");
            End(DisconnectClientReason.NO_ACCOUNT_INFO);
            return;
        }
        if (CurrentLoginPhase != LoginPhase.ACCOUNT_INFO_LOADED) {
            Log.Error($"{this} OnSelectAvatar, but phase is in {CurrentLoginPhase}");
            return;
        }
        try {
            _avatarIdList.Clear();
            _avatarIdList.AddRange(_accountDoc[AVATARS_KEY].AsBsonArray.Select(id => id.AsString));
            if (EnableCustomAvatarCreating()) {
                OnNotifySelectAvatar([.. _avatarIdList]);
            } else if (_avatarIdList.Count > 0) {
                SelectAvatar(_avatarIdList[0]);
            } else {
                Log.Info($"{this} account has no avatar, create one");
                // This callback only logs. The new figure is selected by way of UpdateAccount,
                // which calls OnSelectAvatar again: the list [] has become [id], so its first
                // entry is taken.
                CreateCharacter((ok, _) => Log.Info($"create avatar complete status: {ok}"), null);
            }
        } catch (Exception e) {
            Log.Exception(e, $"{this} OnSelectAvatar exception");
            End(DisconnectClientReason.CREATE_CHARACTER_FAILED);
        }
    }

    /// <summary>The choice may come from the client, who knows the ids of others' figures too.</summary>
    public override void SelectAvatar(string avatarId) {
        // Compares by value with the stored ids. Before the document is loaded the left side is
        // null, not true, so the choice is refused. A refusal is logged and leaves the account and
        // its phase as they are.
        if (_accountDoc?[AVATARS_KEY].AsBsonArray.Contains(avatarId) == true) base.SelectAvatar(avatarId);
        else Log.Error($"{this} selects {avatarId}, which is not a figure of its own");
    }

    /// <summary>Makes a figure and puts it on the account's list.</summary>
    public virtual void CreateCharacter(Action<bool, string?>? complete, Action<BaseAvatar>? initializer) => CreateAvatar((ok, message, username, avatarId) => {
        if (ok) {
            OrEnd(() => UpdateAccount(username, avatarId!, complete), DisconnectClientReason.SYNC_ACCOUNT_AND_AVATAR_FAILED);
            return;
        }
        Log.Error($"fail to create avatar, msg: {message}");
        End(DisconnectClientReason.CREATE_AVATAR_FAILED);
    }, initializer);

    public virtual void UpdateAccount(string username, string avatarId, Action<bool, string?>? complete) {
        if (CurrentLoginPhase != LoginPhase.CREATING_AVATAR) {
            Log.Error($"{this} update account, but phase is in {CurrentLoginPhase}");
            End(DisconnectClientReason.INVALID_ACCOUNT_STATUS);
            return;
        }
        if (_accountDoc == null) {
            Log.Error($"{this} account doc not found");
            End(DisconnectClientReason.NO_ACCOUNT_INFO);
            return;
        }
        // The copy changes before the write, because the whole document is sent. If the write
        // fails the account ends, so the copy with the extra id isn't used again.
        _accountDoc[AVATARS_KEY].AsBsonArray.Add(avatarId);
        // The $set below carries _id as well, which MongoDB takes only when it equals the stored
        // one, so username must be the account's own.
        var options = new FindAndModifyOptions { New = true, WriteMajority = true };
        (BsonDocument query, BsonDocument update) = (new("_id", username), new("$set", _accountDoc.DeepClone()));
        DbFindAndModifyDoc(GameServer.DatabaseName, GlobalConst.ACCOUNT_COLLECTION, query, update, options, (ok, _, _) => OrEnd(() => {
            // Failure is handled before the check for a destroyed account, since the figure must
            // be deleted even when the account has gone in the meantime.
            if (!ok) {
                Log.Error($"{this} update account in database failed");
                // Nobody would ever find the figure.
                Guard(() => DbDeleteDoc(GameServer.DatabaseName, GlobalConst.ENTITIES_COLLECTION, new BsonDocument("_id", avatarId), null, null));
                complete.Tell(false, null);
                if (!IsDestroyed()) End(DisconnectClientReason.SYNC_ACCOUNT_AND_AVATAR_FAILED);
                return;
            }
            if (IsDestroyed()) return;
            Log.Info($"{this} update account in database succeed");
            if (CurrentLoginPhase != LoginPhase.CREATING_AVATAR) {
                Log.Error($"{this} update account in database succeed, but phase is in {CurrentLoginPhase}");
                End(DisconnectClientReason.INVALID_ACCOUNT_STATUS);
                return;
            }
            // The phase goes back first, or OnSelectAvatar would do nothing. The callback hears of
            // the figure only after the selection has begun.
            SetLoginPhase(LoginPhase.ACCOUNT_INFO_LOADED);
            OnSelectAvatar();
            complete.Tell(true, avatarId);
        }));
    }

    /// <summary>The player leaves the login queue.</summary>
    [RpcMethod(RpcKind.CLIENT_ONLY)]
    public void ExitAccount() {
        // In any other phase the request is only logged, and the account lives on.
        if (CurrentLoginPhase == LoginPhase.QUEUING) Destroy(true, EntityDestroyReason.EXIT_ACCOUNT);
        else Log.Error($"{this} ExitAccount Invaild loginPhase:{CurrentLoginPhase}");
    }
}
