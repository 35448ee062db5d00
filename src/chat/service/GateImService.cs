/*
 * Speaks to the chat service of a gate by calls that carry an Ask and bring back an Answer. Call
 * sends them and notes the callback in waiting; Finish takes it out and runs it, whether an
 * answer, a timeout or a lost connection comes first. Init starts the connection and Login may
 * come before it stands, as OnMicroServiceConnected logs in whoever is in login. After a loss the
 * same path brings the player back, with groups and newest telling the service what she had.
 * Pushed messages go to RecvNewMsg.
 */
using GateChat;
using Client.Content;
using Client.Net;
using Engine;
using Google.Protobuf;
using Kestrix.Client;
using Kestrix.Common;
using Kestrix.Common.Micro;
using Kestrix.Core;

namespace Client.Chat;

/// <summary>
/// The chat of a gate, over a connection of its own. "chat_server" in the settings of the build says where it is, else it is where the town is. A
/// connection that is lost comes back, and the player with it; whoever waits for an answer hears at once that there will be none.
/// </summary>
sealed class GateImService : BaseGameClientListener, IImService, IMicroPushDispatcher {
    const string Service = "ChatService";
    const int LongestVoice = 1 << 20;

    static readonly uint[] pauses = [0, 1, 1, 2, 3, 5];
    static readonly TimeSpan pause = TimeSpan.FromSeconds(1), betweenQuestions = TimeSpan.FromSeconds(15);

    /// <summary>
    /// The callback itself is the key, so two calls at once need two different ones; a lambda that
    /// captures something is new for each call. The question of the timer shares one, but is asked
    /// only when nothing waits.
    /// </summary>
    readonly HashSet<Action<int, Answer>> waiting = [];
    /// <summary>
    /// Joined groups as far as the service has agreed; LogIn sends them along, so they outlast a
    /// lost connection.
    /// </summary>
    readonly HashSet<string> groups = [];
    MicroClientGateAgent? agent;
    Ask? login;                                         // who is logged in, or wants to be
    Action<int>? loginDone;
    bool isLoggedIn, isOver;
    ulong questions;                                    // the timer
    string newest = "";                                 // the last message of all that the service had when it was heard last

    /// <summary>How long an answer may take.</summary>
    public TimeSpan Patience { get; init; } = TimeSpan.FromSeconds(10);

    public Action<IReadOnlyList<ImMessage>>? RecvNewMsg { get; set; }
    public Action? KickedOffline { get; set; }
    public Action? UserSigExpired { get; set; }
    public Action<TIMNetworkStatus>? NetworkStatus { get; set; }

    static string? Address => LauncherConfig.GetBuildConfig("chat_server") is { Length: > 0 } address ? address : WorldServer.Address;

    // ---- the connection ----

    public TIMResult Init(long sdkAppId, string configFile, string logFile) {
        // These checks come before the agent is made, so after a refusal there is neither a
        // connection nor a timer.
        if (Address is not { } address) return TIMResult.NoService;
        if (!IOManager.Instance.IsRunning()) return TIMResult.NotRunning;
        if (!Kestrix.Common.Utils.IsGateKeyReadable()) return TIMResult.NoKey;
        var places = new AddressSelector();
        places.AddRange([address]);
        agent = new MicroClientGateAgent(places, listener => new MicroInvoker(false, listener, this), this, pauses);
        agent.Start();
        // A question to which the answer doesn't matter, only that one comes: a timeout leads to
        // Renew. When another call waits, that one does the same service. With 15 seconds between
        // questions and a Patience of 10, a dead connection shows after about 25.
        questions = TimerManager.Instance.AddRepeatTimer(betweenQuestions, _ => {
            if (isLoggedIn && waiting.Count == 0 && agent.Connected) Call("groups", new(), static (_, _) => { });
        });
        return TIMResult.TIM_SUCC;
    }

    public void Uninit() {
        (login, isOver) = (null, true);
        // Finish lets through only what is in this set, so answers still on their way reach
        // nobody.
        waiting.Clear();
        TimerManager.Instance.RemoveTimer(questions);
        agent?.Stop();
    }

    public override void OnMicroServiceConnected() {
        if (isOver) return;
        NetworkStatus.Tell(TIMNetworkStatus.kTIMConnected);
        // login outlasts a lost connection, so the player comes back without the scripts asking.
        // It is null after a logout, a kick or a refused login, and then nobody is logged in here.
        if (login != null) LogIn();
    }

    public override void OnMicroServiceConnectFailed() {
        if (isOver) return;
        NetworkStatus.Tell(TIMNetworkStatus.kTIMConnectFailed);
        // Ends a login that still waits for its first answer, and forgets it. For a player who was
        // in before, loginDone is null: nothing happens, and the next connection logs her in.
        TellLogin(TIMErrorCode.TimeOut);
    }

    public override void OnMicroServiceDisconnected() {
        if (isOver) return;
        NetworkStatus.Tell(TIMNetworkStatus.kTIMDisconnected);
        // Works on a copy, as Finish takes entries out and the callbacks may start new calls.
        foreach (var answer in waiting.ToArray()) Finish(answer, (int)TIMErrorCode.TimeOut, new());
    }

    /// <summary>Without a connection the answer comes all the same, later in this frame or in the next one.</summary>
    void Call(string method, Ask ask, Action<int, Answer> done) {
        waiting.Add(done);
        // The refusal is put off rather than given here, so done doesn't run before Call has
        // returned to its caller.
        if (agent is not { Connected: true }) IOManager.Instance.ExecuteAsync(() => Finish(done, (int)TIMErrorCode.TimeOut, new()));
        else agent.Invoker.CallServiceRaw(Service, method, ask.ToByteArray(), (status, bytes) => {
            // Renew answers whoever waits, this call among them, so there is nothing left to
            // finish here. If done was answered before, the connection is left alone and Finish
            // does nothing.
            if (status == RpcStatus.TIMEOUT && !isOver && waiting.Contains(done)) { Renew(); return; }
            var answer = status == RpcStatus.SUCCESS && bytes != null ? Read(bytes) : null;
            // An answer that can't be read counts as none: the code is TimeOut, and the callback
            // gets an empty Answer, not null.
            Finish(done, answer?.Code ?? (int)TIMErrorCode.TimeOut, answer ?? new());
        }, new() { Timeout = Patience }, null, null);
    }

    /// <summary>A connection that has died without a word would stay open for a quarter of an hour. Whoever waits hears that there is no answer.</summary>
    void Renew() {
        agent!.Disconnect(true);
        _ = agent.ReconnectIfClosedImmediatly();
        OnMicroServiceDisconnected();
    }

    void Finish(Action<int, Answer> done, int code, Answer answer) {
        // A lost connection and a late answer can both come for the same call. Remove is true for
        // the first one alone, so done runs once.
        if (waiting.Remove(done)) done(code, answer);
    }

    Answer? Read(ReadOnlySpan<byte> bytes) {
        try {
            var answer = Answer.Parser.ParseFrom(bytes);
            // Answers and pushes both pass here. One that names no newest message leaves the old
            // value standing.
            if (answer.Newest != "") newest = answer.Newest;
            return answer;
        } catch (InvalidProtocolBufferException e) {
            Log.Warning($"The chat says something that can't be read: {e.Message}");
            return null;
        }
    }

    void IMicroPushDispatcher.SetOnPushCallback(OnMicroServiceMsgPush? callback) { }

    void IMicroPushDispatcher.OnMicroServicePush(IEnumerable<string> epIds, OnPushContext ctx, string method, ReadOnlyMemory<byte> parameters) {
        if (isOver || ctx.ServiceName != Service) return;
        // Without login the next connection brings nobody back, so a player who was kicked stays
        // out until Login is called.
        if (method == "kicked") {
            (login, isLoggedIn) = (null, false);
            KickedOffline.Tell();
        } else if (Read(parameters.Span) is { Messages.Count: > 0 } news) RecvNewMsg.Tell([.. news.Messages.Select(MessageOf)]);
    }

    // ---- who talks ----

    public TIMResult Login(string userId, string userSign, Action<int> done) {
        (login, loginDone, isLoggedIn) = (new() { User = userId, Sign = userSign }, done, false);
        // A new login starts without groups, else LogIn would send those of the player before.
        groups.Clear();
        if (agent!.Connected) LogIn();                  // else as soon as it is
        return TIMResult.TIM_SUCC;
    }

    void LogIn() {
        // What was said to her while the connection was lost comes before the answer.
        var asked = login = new() { User = login!.User, Sign = login.Sign, Groups = { groups }, Newest = isLoggedIn ? newest : "" };
        // asked is a new object for each attempt, so an answer to an earlier one is known by login
        // being another. isLoggedIn still being true means a return after a loss. Then LoginFailed
        // ends the session, while another failure, such as TimeOut, tries again after a second. A
        // first login that fails isn't repeated: TellLogin reports it.
        Call("login", asked, (code, _) => {
            if (login != asked) return;
            if (code == 0) isLoggedIn = true;
            else if (isLoggedIn && code == (int)TIMErrorCode.LoginFailed) {         // it was good before the connection was lost
                (login, isLoggedIn) = (null, false);
                UserSigExpired.Tell();
            } else if (isLoggedIn) TimerManager.Instance.AddTimer(pause, _ => {
                if (login == asked && agent!.Connected) LogIn();                    // else it is done as soon as there is a connection
            });
            TellLogin((TIMErrorCode)code);
        });
    }

    void TellLogin(TIMErrorCode code) {
        if (loginDone is not { } done) return;
        // Cleared before done runs, as done may log in again and set a new one; login is cleared
        // before it for the same reason. A return after a loss finds null here and stays silent,
        // and login is kept for the next try.
        loginDone = null;
        if (code != 0) login = null;
        done((int)code);
    }

    public void Logout(Action<int> done) {
        (login, loginDone, isLoggedIn) = (null, null, false);
        // With login null, a login still on its way is ignored when its answer comes. Without a
        // connection done hears TimeOut, so the adapter's count of logouts goes down all the same.
        Call("logout", new(), (code, _) => done(code));
    }

    // ---- where they talk ----

    public void GroupJoin(string groupId, Action<int> done) => Call("join", new() { Target = groupId }, (code, _) => {
        if (code == 0) groups.Add(groupId);
        done(code);
    });

    public void GroupQuit(string groupId, Action<int> done) => Call("quit", new() { Target = groupId }, (code, _) => {
        if (code == 0) groups.Remove(groupId);
        done(code);
    });

    public void GroupGetJoinedGroupList(Action<int, IReadOnlyList<string>> done) => Call("groups", new(), (code, answer) => done(code, answer.Groups));

    // ---- what they say ----

    public void MsgSendMessage(ImMessage message, Action<int, ImMessage?> done) {
        var said = new Said { Target = message.message_conv_id, Kind = (uint)message.message_conv_type, Extra = message.message_cloud_custom_str ?? "" };
        // PartOf throws for a voice that is too long or can't be read. Nothing has been sent by
        // then, and done isn't called.
        foreach (var element in message.message_elem_array) said.Parts.Add(PartOf(element));
        Call("send", new() { Message = said }, (code, answer) => {
            var sent = answer.Messages.Count > 0 ? MessageOf(answer.Messages[0]) : null;
            var (parts, known) = (sent?.message_elem_array, message.message_elem_array);
            // The service doesn't know the paths of this device, so they are put back by position.
            // The adapter then finds the sender's own voice as a file and needn't fetch it.
            // Without a message parts is null, and the loop doesn't run.
            for (int i = 0; i < parts?.Count && i < known.Count; i++) parts[i].sound_elem_file_path = known[i].sound_elem_file_path;
            done(code, sent);
        });
    }

    static Part PartOf(ImElement element) {
        var part = new Part {
            Kind = (uint)element.elem_type, Text = element.text_elem_content ?? "",
            Bytes = (uint)element.sound_elem_file_size, Seconds = (uint)element.sound_elem_file_time
        };
        if (element.sound_elem_file_path is not { } path) return part;
        // The length is looked at before the file is read into memory. 1,048,576 bytes still pass,
        // one more throws.
        if (new FileInfo(path).Length > LongestVoice) throw new InvalidDataException($"{path} is too long for a message");
        part.File = ByteString.CopyFrom(File.ReadAllBytes(path));
        part.Bytes = (uint)part.File.Length;
        return part;
    }

    // What others send never names a file of this device.
    ImMessage MessageOf(Said said) {
        // When A writes to B, both get the other one as the conversation: A sees the target B, B
        // sees the sender A. In a group it is the target for everybody. Without a login nothing
        // counts as one's own.
        bool isOwn = said.Sender == login?.User;
        return new() {
            message_msg_id = said.Id, message_sender = said.Sender, message_conv_type = (ImConversation)said.Kind,
            message_server_time = said.Time, message_cloud_custom_str = said.Extra,
            message_is_from_self = isOwn, message_conv_id = said.Kind == (uint)ImConversation.kTIMConv_C2C && !isOwn ? said.Sender : said.Target,
            message_elem_array = [.. said.Parts.Select(static part => new ImElement {
                elem_type = (ImElementKind)part.Kind, text_elem_content = part.Text, sound_elem_url = part.Url,
                sound_elem_file_size = (int)part.Bytes, sound_elem_file_time = (int)part.Seconds
            })]
        };
    }

    // None are kept on this device.
    public void MsgDelete(ImMessage message, Action<int> done) => done(0);

    /// <summary>
    /// Without an answer the list is empty, not null; the code alone tells this from a history with
    /// nothing in it.
    /// </summary>
    public void MsgGetMsgList(string id, ImConversation kind, uint count, Action<int, IReadOnlyList<ImMessage>> done) =>
        Call("history", new() { Target = id, Kind = (uint)kind, Count = count }, (code, answer) => done(code, [.. answer.Messages.Select(MessageOf)]));

    public void MsgClearHistoryMessage(string id, ImConversation kind, Action<int> done) =>
        Call("clear", new() { Target = id, Kind = (uint)kind }, (code, _) => done(code));

    public void MsgDownloadElemToPath(string url, string path, Action<int, string> done) => Call("fetch", new() { Url = url }, (code, answer) => {
        // The file is written before done runs, so whoever hears "OK" finds it there. An error of
        // the service writes nothing and gives an empty description; a file that can't be written
        // gives StatusError.
        try {
            if (code == 0) File.WriteAllBytes(path, answer.File.Span);
            done(code, code == 0 ? "OK" : "");
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { done((int)TIMErrorCode.StatusError, e.Message); }
    });
}
