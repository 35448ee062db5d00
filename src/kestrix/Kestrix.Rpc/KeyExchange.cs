namespace Kestrix.Rpc;

/// <summary>
/// What passes a channel until both sides share a session key: the four frames that agree on it, each in its turn, and nothing else.
/// The last one comes encrypted, so only a gate that could read the key can send it.
/// </summary>
sealed class KeyExchange {
    const ushort AskToken = 1, SendKey = 2;
    const ushort Token = 10, KeyTaken = 11;

    enum Step { AskToken, Token, SendKey, KeyTaken, Over }

    volatile Step _step;

    public bool IsOver => _step == Step.Over;

    public bool Sends(ushort index) => (_step, index) switch {
        (Step.Over, _) => true,
        (Step.AskToken, AskToken) => Go(Step.Token),
        (Step.SendKey, SendKey) => Go(Step.KeyTaken),
        _ => false,
    };

    public bool Takes(ushort index, bool wasEncrypted) => (_step, index) switch {
        (Step.Over, _) => true,
        (Step.Token, Token) => Go(Step.SendKey),
        (Step.KeyTaken, KeyTaken) when wasEncrypted => Go(Step.Over),
        _ => false,
    };

    bool Go(Step next) {
        _step = next;
        return true;
    }
}
