/*
 * Drives a TencentImAdapter the way scripts do and collects what comes back for the tests to read.
 * Send passes a request as bytes together with Take and the shared slots. When the adapter has
 * something to tell, it fills the slots and calls Take, which reads them and sorts the body into
 * Results, Heard, Texts, History or Voice. Notices come by another way, through callbacks
 * registered by code.
 */
using Client.Chat;
using Client.Scripts;
using Google.Protobuf;
using Tencent.IM;

namespace Client.Tests.Chat;

/// <summary>A game's scripts, as far as the chat sees them: what they send, and what they are told, as "number:error body".</summary>
sealed class Talker : IDisposable {
    // What scripts share with the program.
    sealed class Slots : LuaArrAccess {
        /// <summary>
        /// Take reads the number of the message from 1, the length of its body from 2, its address
        /// from 3 and the error from 4.
        /// </summary>
        readonly double[] values = new double[5];
        public override void SetDouble(int index, double value) => values[index] = value;
        public override double GetDouble(int index) => values[index];
        public override void SetInt(int index, int value) => values[index] = value;
        /// <summary>
        /// Integers are kept as doubles, which hold any int exactly, so both kinds can share one
        /// array.
        /// </summary>
        public override int GetInt(int index) => (int)values[index];
    }

    readonly Slots slots = new();
    readonly TencentImAdapter adapter;

    public Talker(IImService service) {
        adapter = new TencentImAdapter(42, service, isIn => IsIn = isIn);
        // Only these four codes reach Notices; a test for another one has to add it here.
        foreach (uint code in new uint[] { 2, 9, 11, 4100 }) adapter.RegisterNotifyEvent(code, () => Notices.Add(code), null);
    }

    public bool IsReady => adapter.IsReady;
    public bool IsIn { get; private set; }
    public List<uint> Notices { get; } = [];
    public List<string> Results { get; } = [];
    /// <summary>The texts among them, with who has said each.</summary>
    public List<string> Heard { get; } = [];
    public List<TextChatMessage> Texts { get; } = [];
    public GetHistoryMessageResponse? History { get; private set; }
    public AudioChatMessage? Voice { get; private set; }

    public void Connect(string user, string sign) => adapter.Connect(user, sign);
    public void Disconnect() => adapter.Disconnect();
    public void Poll() => adapter.Poll();
    public void Dispose() => adapter.Dispose();

    /// <summary>
    /// Without a body null is passed on, not an empty array.
    /// </summary>
    public void Send(TIMMsgId id, IMessage? body = null) => adapter.Send((uint)id, body?.ToByteArray(), Take, slots);

    public void Join(string channel) => Send(TIMMsgId.JoinChannelRequest, new JoinChannelRequest { ChannelId = channel });

    public void Say(string to, uint kind, string text) =>
        Send(TIMMsgId.SendTextMessageRequest, new SendTextChatMessageRequest { ReceiveId = to, ChatType = kind, Content = text });

    public void AskHistory(string of, uint kind, uint count = 0) {
        // Forgets the last answer, so that null means the new one hasn't come yet.
        History = null;
        Send(TIMMsgId.GetHistoryMessageRequest, new GetHistoryMessageRequest { TargetId = of, ChatType = kind, Count = count });
    }

    void Take() {
        var id = (TIMMsgId)slots.GetInt(1);
        // Copies the body out before anything else is done, so what is kept doesn't depend on the
        // adapter's memory.
        byte[] body = adapter.ReadBytes((long)slots.GetDouble(3), slots.GetInt(2)).ToArray();
        // Noted for every message, also for those whose body isn't read below.
        Results.Add($"{(int)id}:{slots.GetInt(4)}");
        if (id == TIMMsgId.NotifyNewTextMessage) {
            var text = NotifyNewTextChatMessage.Parser.ParseFrom(body).Msg;
            Texts.Add(text);
            Heard.Add($"{text.SenderId}: {text.Content}");
        } else if (id == TIMMsgId.GetHistoryMessageRequest) History = GetHistoryMessageResponse.Parser.ParseFrom(body);
        else if (id == TIMMsgId.NotifyNewAudioMessage) Voice = NotifyNewAudioMessage.Parser.ParseFrom(body).Msg;
    }
}
