/*
 * Keeps a TCP link to a test server, obeys its commands and sends back measurements as JSON or
 * short texts. ConnectGm closes the former link, connects, announces itself as a device and then
 * stays in Receive, which reads one message at a time and hands it to handleMessage; answers go
 * out through SendDataToServer. The fields tcpClient and stream also show which link is current:
 * code that wakes after an await compares its own with them and stops if it was replaced.
 * StartRecordScene and EndRecordScene supply the time from which CheckResult counts.
 */
using System.Buffers.Binary;
using System.Globalization;
using System.Net.Sockets;
using System.Text;
using System.Text.Json;
using Client.Content;
using Engine;
using Engine.Scenes;
using Vexmoor.Base;
using ZkQS;

namespace Client.Tools;

/// <summary>
/// A link to a test server in the same building, which measures frame rates and loading times here. Each message has its length and its type before it,
/// four bytes each, the highest first. The address stands in the settings file beside the program ("gm_test_server"); without one there is no link.
/// </summary>
public sealed class UT_ConnectGm : SingletonBehaviour<UT_ConnectGm> {
    const int serverPort = 8848, Head = 8, PauseMs = 100, Window = 30;       // frames of which one rate is made
    const string Recording = "UWA";

    /// <summary>
    /// These numbers travel over the network, so a new member in the middle would shift those
    /// behind it. ClientType is set to 5, which leaves 4 unused and makes Close 6, hotfix 7 and
    /// CheckResult 13.
    /// </summary>
    internal enum MessageType {
        CallBack, StartTest, StopTest, RequestStart, ClientType = 5, Close, hotfix,
        StartPerformance, StopPerformance, PerformanceInfo, GetSceneType, SceneType, CheckResult
    }

    enum ClientType { Device, Tester, CodeSender }

    /// <summary>
    /// The property names of both records become the JSON keys as they stand, so renaming one
    /// changes what the server receives.
    /// </summary>
    sealed record m_PerformanceInfo(string avgFps, string robotNumber);
    sealed record m_ResultInfo(string robotNumber, string sceneType, string deltaLoadTime, string sceneName);

    static readonly PerRun<double?> sceneStartLoadTime = new();          // none while no scene loads

    /// <summary>
    /// Incoming text may fill all 256 bytes, since length and type are read apart from it. Outgoing
    /// text shares its buffer with the head of 8 and may have 248.
    /// </summary>
    readonly byte[] readBuffer = new byte[256], writeBuffer = new byte[256];
    TcpClient? tcpClient;
    NetworkStream? stream;
    bool isConnected;

    internal bool IsConnected => isConnected;

    // ---- the connection ----

    /// <summary>Begins to listen to the test server.</summary>
    public void ConnectGm() => ConnectGm(LauncherConfig.GetOwnBuildConfig("gm_test_server"), serverPort);

    /// <summary>
    /// Nobody can await this: it returns to the caller at its first real wait, and the link lives
    /// on in the background.
    /// </summary>
    internal async void ConnectGm(string serverIp, int port) {
        Log.Info("Start connectgm" + App.Device.DeviceName);
        if (serverIp.Length == 0) {
            Log.Warning("UT_ConnectGm: no test server is set");
            return;
        }
        // Ends a former link before the field gets the new client, or its socket would stay open
        // with no owner.
        Close();
        var client = tcpClient = new();
        try {
            await client.ConnectAsync(serverIp, port);
            if (client != tcpClient) return;            // closed meanwhile, or asked for again
            stream = client.GetStream();
            isConnected = client.Connected;
            Log.Info($"Connected to server {isConnected}");
            var socket = client.Client;
            // Lets the system notice a silent peer: it probes after 15 seconds without traffic,
            // then each 5 seconds.
            socket.SetSocketOption(SocketOptionLevel.Socket, SocketOptionName.KeepAlive, true);
            socket.SetSocketOption(SocketOptionLevel.Tcp, SocketOptionName.TcpKeepAliveTime, 15);
            socket.SetSocketOption(SocketOptionLevel.Tcp, SocketOptionName.TcpKeepAliveInterval, 5);
        } catch (Exception e) when (e is SocketException or IOException or ObjectDisposedException) {
            // Closing while the connection is being made disposes the client and lands here; that
            // was wanted, so it isn't logged as a failure.
            if (client != tcpClient) return;
            isConnected = false;
            Log.Warning($"UT_ConnectGm: {serverIp} can't be reached: {e.Message}");
            return;
        }
        SendDataToServer(MessageType.ClientType, (int)ClientType.Device);
        await Receive(stream);
    }

    async Task Receive(NetworkStream from) {
        try {
            // The second condition ends the loop of an old link when a new one has taken its
            // place.
            while (isConnected && from == stream) {
                await from.ReadExactlyAsync(readBuffer.AsMemory(0, 4));
                // Counts only the text, not the 8 bytes before it.
                int length = ByteToInt(readBuffer);
                Log.Info($"receiving{length}");
                // Checked before the text is read, because it has to fit into readBuffer. The
                // exception ends the loop through Lose, since the start of the next message can't
                // be found any more.
                if (length < 0 || length > readBuffer.Length) throw new InvalidDataException($"A message of {length} bytes");
                await from.ReadExactlyAsync(readBuffer.AsMemory(0, 4));
                var type = (MessageType)ByteToInt(readBuffer);
                // TCP may deliver a text in pieces, say 4 and then 6 of 10 bytes, so it is
                // gathered here. With length 0 the loop is skipped and the text is empty.
                for (int read = 0; read < length;) {
                    int count = await from.ReadAsync(readBuffer.AsMemory(read, length - read));
                    if (count == 0) throw new EndOfStreamException();
                    Log.Info($"{read += count} {length}");
                }
                // The object may have been destroyed during the awaits above.
                if (!this.Alive()) return;
                // The string is a copy, so the buffer is free for the next message.
                handleMessage(type, Encoding.ASCII.GetString(readBuffer, 0, length));
                await Task.Delay(PauseMs);
            }
        } catch (EndOfStreamException) { Lose("Connection lost"); } catch (Exception e) { Lose($"receive error{e.Message}"); }

        void Lose(string text) {
            if (from != stream) return;                 // closed here, or replaced by another one
            isConnected = false;
            Log.Warning("UT_ConnectGm: " + text);
        }
    }

    void SendDataToServer(MessageType type, int number) {
        byte[] bytes = new byte[4];
        BinaryPrimitives.WriteInt32BigEndian(bytes, number);
        SendDataToServer(type, bytes);
    }

    /// <summary>
    /// ASCII turns other characters into question marks. The JSON answers don't suffer, since the
    /// serializer by default writes such characters as escapes.
    /// </summary>
    void SendDataToServer(MessageType type, string text) => SendDataToServer(type, Encoding.ASCII.GetBytes(text));

    void SendDataToServer(MessageType type, byte[] payload) {
        // Without a link a message is dropped quietly; Close relies on this when there was none.
        if (stream == null) return;
        try {
            if (payload.Length > writeBuffer.Length - Head) throw new InvalidDataException($"{payload.Length} bytes are too many");
            // For "close" this writes the length 5, the type 6 and then the five letters, 13 bytes
            // in all.
            BinaryPrimitives.WriteInt32BigEndian(writeBuffer, payload.Length);
            BinaryPrimitives.WriteInt32BigEndian(writeBuffer.AsSpan(4), (int)type);
            payload.CopyTo(writeBuffer, Head);
            stream.Write(writeBuffer, 0, Head + payload.Length);
            Log.Info("send success");
        } catch (Exception e) when (e is IOException or InvalidDataException or ObjectDisposedException) {
            isConnected = false;
            Log.Warning("Error sending data: " + e.Message);
        }
    }

    static int ByteToInt(byte[] bytes) => BinaryPrimitives.ReadInt32BigEndian(bytes);

    void Close() {
        isConnected = false;
        // The farewell has to go out before the stream is given up. The stream field is emptied
        // before the stream is disposed, so a Receive that wakes with an error sees that it was
        // replaced and logs nothing.
        SendDataToServer(MessageType.Close, "close");
        isConnected = false;
        (var open, stream) = (stream, null);
        open?.Dispose();
        tcpClient?.Dispose();
        tcpClient = null;
    }

    protected override void OnQuit() => Close();

    protected override void OnDestroyed() {
        Close();
        base.OnDestroyed();
    }

    // ---- what the server asks for ----

    void handleMessage(MessageType type, string text) {
        switch (type) {
            case MessageType.hotfix:
                Log.Info("Received data: " + text);
                // A text that is no whole number counts as 0.
                LuaHotFixUtil.OnReqServerHotFix(int.TryParse(text.Trim(), NumberStyles.Integer, CultureInfo.InvariantCulture, out int number) ? number : 0);
                break;
            case MessageType.StartPerformance:
                var group = new RecorderGroup();
                group.AddRecorder(0, ProfilerRecordType.Fps, ProfilerIntervalUnit.Frame, Window);
                QS_ProfilerRecord.Instance.StartRecord(Recording, group);
                break;
            case MessageType.StopPerformance:
                string robots = Robots;
                QS_ProfilerRecord.Instance.StopRecord(Recording);
                // With fewer than 30 frames there may be no average, and the server gets -1
                // instead of no answer.
                if (!QS_ProfilerRecord.Instance.TryGetRecorderAvg(Recording, 0, out double average)) {
                    average = -1;
                    Log.Warning($"UWA get fps failed: there weren't {Window} frames between start and stop");
                }
                string info = JsonSerializer.Serialize(new m_PerformanceInfo(average.ToString(CultureInfo.InvariantCulture), robots));
                Log.Info(info);
                SendDataToServer(MessageType.PerformanceInfo, info);
                break;
            case MessageType.GetSceneType:
                Log.Info("SceneType:" + KindOf(LoadedScene));
                SendDataToServer(MessageType.SceneType, KindOf(LoadedScene));
                break;
            case MessageType.CheckResult:
                // The subtraction comes before the ??: a start at 10 and a time of 12.5 give 2.5,
                // and no start makes the difference null and so -1.
                double seconds = Time.Game - sceneStartLoadTime.Value ?? -1;
                var result = new m_ResultInfo(Robots, KindOf(LoadedScene), seconds.ToString(CultureInfo.InvariantCulture), LoadedScene);
                SendDataToServer(MessageType.CheckResult, JsonSerializer.Serialize(result));
                break;
        }
    }

    static string Robots => QS_ProfilerRecord.Instance.GetUnitNowUseCount(3).ToString(CultureInfo.InvariantCulture);

    /// <summary>
    /// The first loaded scene besides the persistent one and "GameMain". With none the name is
    /// empty, which KindOf calls "None".
    /// </summary>
    static string LoadedScene => Scene.All.FirstOrDefault(static scene => scene.IsLoaded && scene != Scene.Persistent && scene.Name != "GameMain")?.Name ?? "";

    static string KindOf(string scene) => scene switch { "sc_denglu_001" => "Login", "" => "None", _ => "Normal" };

    // ---- loading times ----

    /// <summary>A scene begins to load.</summary>
    public static void StartRecordScene() {
        sceneStartLoadTime.Value = Time.Game;
        Log.Info($"StartRecordScene{sceneStartLoadTime.Value}");
    }

    /// <summary>
    /// The time isn't kept: a CheckResult after this reports -1 until the next scene begins to
    /// load.
    /// </summary>
    public static void EndRecordScene() => sceneStartLoadTime.Value = null;
}
