/*
 * Maps global names to mailboxes; registering and looking up share one test, whether the mailbox's
 * entity still exists on the server, so stale entries can stay.
 */
using Kestrix.Common;
using Kestrix.Core;

namespace Kestrix.GameHost.Fake;

/// <summary>Global names of one server. The name of an entity that has gone is free again.</summary>
sealed class FakeTransport(FakeServer fakeServer) : ITransport {
    readonly FakeServer _fakeServer = fakeServer;
    readonly Dictionary<string, Mailbox> _mailboxes = [];

    public void RegisterGlobalEntity(string name, ServerEntity entity, Action<bool, string>? callback, TimeSpan? timeout, bool crossCluster) {
        bool isFree = GetGlobalMailbox(name) == null;
        // Replaces the entry of an entity that has gone, where Add would throw.
        if (isFree) _mailboxes[name] = _fakeServer.GameServer.CreateMailbox(entity.Id, false);
        string outcome = isFree ? $"name: `{name}` register ok" : $"name: `{name}` already registered";
        // The timer lets this method return before the caller hears the outcome.
        if (callback != null) TimerManager.Instance.AddTimer(TimeSpan.FromMilliseconds(1), _ => callback(isFree, outcome));
    }

    public Mailbox? GetGlobalMailbox(string name) =>
        _mailboxes.TryGetValue(name, out Mailbox? mailbox) && _fakeServer.GameServer.GetEntity(mailbox.Id!) != null ? mailbox : null;
}
