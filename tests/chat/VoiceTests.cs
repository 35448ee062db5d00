/*
 * Drives the one shared voice adapter against rooms worked by hand, so that a test decides when
 * the service answers and with which code. The adapter is given a main room and asks it for a
 * sub-room for each channel it joins. Calling Enter, Tell or Exit on a sub-room raises the event
 * that the adapter listens to, and the adapter passes it on to Lua functions, which note their
 * calls in a list that is compared in order. The adapter and the script manager outlive a test, so
 * the test that starts them also shuts them down.
 */
using Client.Chat;
using Client.Scripts;

namespace Client.Tests.Chat;

/// <summary>Rooms of a voice service that answers at once, or when the test wants it to.</summary>
public sealed class VoiceTests : ChatTest {
    /// <summary>Records nothing, but says so when it is told to.</summary>
    internal sealed class Recorder : ITMGPTT {
        /// <summary>
        /// What StartRecording returns. With 0 the path is kept for Complete to report; with any
        /// other value the previous path stays.
        /// </summary>
        public int Answer;
        public string Path { get; private set; } = "";

        public int StartRecording(string path) {
            if (Answer == 0) Path = path;
            return Answer;
        }

        public int ApplyPTTAuthbuffer(string authBuffer) => 0;
        public int StopRecording() => 0;
        public int CancelRecording() => 0;
        public int PlayRecordedFile(string path) => 0;
        public int StopPlayFile() => 0;
        public int UploadRecordedFile(string path) => 0;
        public int DownloadRecordedFile(string fileUrl, string path) => 0;
        public int GetFileSize(string path) => 1;
        public int GetVoiceFileDuration(string path) => 1000;

        public event Action<int, string>? OnRecordFileComplete;
        /// <summary>
        /// Empty accessors drop the subscription, so handlers for playing, uploading and
        /// downloading are never called from here.
        /// </summary>
        public event Action<int, string>? OnPlayFileComplete { add { } remove { } }
        public event Action<int, string, string>? OnUploadFileComplete { add { } remove { } }
        public event Action<int, string, string>? OnDownloadFileComplete { add { } remove { } }

        /// <summary>
        /// Needs a subscriber: without one the event is null and this throws.
        /// </summary>
        public void Complete(int code) => OnRecordFileComplete!(code, Path);
    }

    internal sealed class Room : ITMGContext {
        public bool IsIn;
        public ITMGPTT? Voices;
        public List<Room> Subs { get; } = [];
        public int Entries;

        public int Init(string appId, string userID) => 0;
        public int Uninit() => 0;
        public ITMGContext CreateSubInstance() { Subs.Add(new()); return Subs[^1]; }
        public int DestroySubInstance(ITMGContext sub) => 0;
        public ITMGPTT GetPttCtrl() => Voices ?? throw new NotSupportedException();
        public ITMGAudioCtrl GetAudioCtrl() => throw new NotSupportedException();
        public int EnterRoom(string roomId, ITMGRoomType roomType, string userSig) { Entries++; return 0; }
        /// <summary>
        /// Says only whether there is a room to leave. The room stays entered until the test calls
        /// Exit, just as a slow service would have it.
        /// </summary>
        public int ExitRoom() => IsIn ? 0 : 1;
        public bool IsRoomEntered() => IsIn;
        public event Action<int, string>? OnEnterRoomCompleteEvent;
        public event Action? OnExitRoomCompleteEvent;
        public event Action<int, int, string[]>? OnEndpointsUpdateInfoEvent;
        public event Action<NetworkQuality, NetworkQuality[]>? OnNetworkQualityStatisticsEvent { add { } remove { } }

        /// <summary>
        /// The state changes before the event is raised, so a handler that asks IsRoomEntered
        /// already sees the outcome. Code 5, for example, leaves IsIn false.
        /// </summary>
        public void Enter(int code) { IsIn = code == 0; OnEnterRoomCompleteEvent!(code, ""); }
        public void Exit() { IsIn = false; OnExitRoomCompleteEvent!(); }
        public void Tell(int id) => OnEndpointsUpdateInfoEvent!(id, 1, ["Jonas"]);
    }

    static VoiceCallAdapter Voice => VoiceCallAdapter.Instance;

    [Fact]
    public void Without_a_service_there_are_no_rooms() {
        Assert.False(Voice.Init("Mira"));
        Assert.False(Voice.JoinChannel("deck", ITMGRoomType.Fluency, ""));
        Assert.True(Voice.UnInit());
        Assert.True(Voice.SpeakToChannelID("deck"));
        Assert.Equal((-1, 1), (Voice.GetSpeakerVolume("deck"), Voice.StartRecording("x.ogg")));
    }

    [Fact]
    public void Scripts_hear_what_happens_in_rooms() {
        var main = new Room();
        LA_LuaManager.Instance.Init(true);
        var env = LA_LuaManager.Instance.GetLuaGlobalEnv()!;
        env.DoString("""
            heard, VoiceCall_Util = {}, {}
            for _, name in ipairs { "OnJoinChannel", "OnLeaveChannel", "OnLeaveChannelAll", "OnMemberChange", "OnMemberMicMute", "OnMemberVad" } do
                VoiceCall_Util[name] = function(channel, _, what) heard[#heard + 1] = ("%s %s %s"):format(name, channel, what) end
            end
            """);
        Voice.Use(main, "Mira");
        Assert.True(Voice.JoinChannel("deck", ITMGRoomType.Fluency, ""));
        Assert.True(Voice.JoinChannel("hold", ITMGRoomType.Fluency, ""));
        Assert.True(Voice.JoinChannel("sail", ITMGRoomType.Fluency, ""));
        main.Subs[0].Enter(0);
        main.Subs[1].Enter(0);
        main.Subs[2].Enter(5);                          // and never gets in
        // The adapter is already in this room, so scripts hear a second "deck 0" while EnterRoom
        // isn't called again.
        Assert.True(Voice.JoinChannel("deck", ITMGRoomType.Fluency, ""));
        Assert.Equal(1, main.Subs[0].Entries);
        main.Subs[0].Tell(4);
        main.Subs[0].Tell(7);
        // False because "deck" and "hold" have yet to report their exit. OnLeaveChannelAll follows
        // the second of them; "sail" never got in and isn't waited for.
        Assert.False(Voice.LeaveChannelAll());
        main.Subs[0].Exit();
        main.Subs[1].Exit();
        Assert.Equal("OnJoinChannel deck 0,OnJoinChannel hold 0,OnJoinChannel sail 5,OnJoinChannel deck 0," +
            "OnMemberMicMute deck true,OnLeaveChannel deck nil,OnLeaveChannel hold nil,OnLeaveChannelAll nil nil",
            env.DoString("return table.concat(heard, ',')")![0]);
        Assert.True(Voice.UnInit());
        LA_LuaManager.Instance.UnInit(true);
    }
}
