namespace Kestrix.Rpc;

/// <summary>
/// What passes a channel until both sides share a session key: the four frames that agree on it, each in its turn, and what needs no trust.
/// The last one comes encrypted, so only a gate that could read the key can send it.
/// </summary>
sealed class KeyExchange {
    const ushort AskToken = 1, SendKey = 2;
    const ushort Token = 10, KeyTaken = 11;
    const int MostIgnored = 100;

    enum Step { AskToken, Token, SendKey, KeyTaken, Over }

    volatile Step step;
    int ignored;

    public bool IsOver => step == Step.Over;

    public bool Sends(ushort index) => (step, index) switch {
        (Step.Over, _) => true,
        (Step.AskToken, AskToken) => Go(Step.Token),
        (Step.SendKey, SendKey) => Go(Step.KeyTaken),
        _ => false,
    };

    public bool Takes(ushort index, bool wasEncrypted) => (step, index) switch {
        (Step.Over, _) => true,
        (Step.Token, Token) => Go(Step.SendKey),
        (Step.KeyTaken, KeyTaken) when wasEncrypted => Go(Step.Over),
        _ => false,
    };

    /// <summary>What to do with a call that isn't taken. One that belongs to the exchange comes out of turn, and too many are a flood.</summary>
    public EarlyCall Early(ushort index, ProtobufHandler? handler) {
        if (index is Token or KeyTaken || handler == null) return EarlyCall.Refused;
        EarlyCall early = handler.Early(index);
        return early == EarlyCall.Ignored && ++ignored > MostIgnored ? EarlyCall.Refused : early;
    }

    bool Go(Step next) {
        step = next;
        return true;
    }
}
