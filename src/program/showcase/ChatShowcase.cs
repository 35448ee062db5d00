using Client.Chat;
using Client.Net;
using Client.Scripts;

namespace Client.Showcase;

/// <summary>Scripts that talk over the chat of a practice gate. They find what shows it who "Mira" is as "Signature".</summary>
public sealed class ChatShowcase : NetworkShowcase {
    const string Player = "Mira";

    Action? leave;

    protected override void Prepare(LuaTable globals) {
        base.Prepare(globals);
        if (globals.Get<string>("Gate") is not { } gate) return;
        leave ??= WorldServer.Visit(gate, Player);
        globals.Set("Signature", PracticeGate.SignatureOf(Player));
    }

    protected override void OnUpdate() {
        NW_ChatNetworkManager.Running?.UpdateLogic();
        base.OnUpdate();
    }

    protected override void OnDestroyed() {
        base.OnDestroyed();
        leave?.Invoke();
    }
}
