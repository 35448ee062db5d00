/*
 * Keeps one TCP connection and cuts its byte stream into messages. ConnectToServer starts
 * _connected on a pool thread; once that succeeds, each OnUpdate checks for silence, starts a
 * Receive if none is running, and hands out the complete messages in m_kReceiveBuffer. Receive
 * fills that buffer on a pool thread. Every failure ends in CloseSocket, after which
 * ConnectToServer may be called again. Init clears the callbacks, so they have to be set after it.
 */
using System.Net;
using System.Net.Sockets;
using System.Text;
using Engine;

namespace Client.Older;

/// <summary>A plain TCP link with whole messages. Its owner calls <see cref="OnUpdate"/> in each frame; there the messages arrive.</summary>
public class NW_ConnectSession {
    /// <summary>How the link stands.</summary>
    public enum ConnectState { CS_NONE, CS_CONNECTING, CS_CONNECTED, CS_DISCONNECT }

    /// <summary>What ended it.</summary>
    public enum ConnectErrorType { CET_NONE, CET_CONNECT_LOST, CET_CONNECT_ERROR, CET_TIMEOUT, CET_RECONNECT }

    /// <summary>
    /// The buffer size also limits a message that is sent; a received one may have five times as
    /// much, 327,675 bytes.
    /// </summary>
    const int m_iBuffSize = 65535, ConnectSeconds = 5;
    static readonly TimeSpan silence = TimeSpan.FromSeconds(15);

    /// <summary>Runs something on the main thread.</summary>
    public static Action<Action> QueueOnMainThread { get; set; } = MainThread.Post;

    readonly NW_MessageHead m_kReceiveMsgHead = new();
    readonly NW_TCPRecvBuffer m_kReceiveBuffer = new();
    /// <summary>
    /// The one read buffer serves every Receive, so two must not run at once; m_bReceiveFlag sees
    /// to that.
    /// </summary>
    readonly byte[] m_akReceiveHeadData = new byte[NW_MessageHead.MsgHeadSize], m_akReadData = new byte[m_iBuffSize];
    Action<NW_MessageHead, int, byte[]>? m_kServerSessionLuaCallback;
    Action? m_kConnectionSuccessfulCallback;
    /// <summary>
    /// Also tells which connection is current: a task whose own socket is no longer this one must
    /// leave the state alone.
    /// </summary>
    volatile Socket? m_kSocket;
    volatile ConnectState m_eConnectState;
    ConnectErrorType m_eConnectErrorType;
    long m_lCurrentStateStartTime, m_lLastReceiveTime;
    /// <summary>
    /// m_bReceiveFlag is true when a new Receive may start, m_bWaitConnect from the start of an
    /// attempt until it succeeds or is closed.
    /// </summary>
    volatile bool m_bReceiveFlag, m_bWaitConnect;
    bool m_bAppPause;
    double m_fStartWaitConnect;
    int m_iReConnectTimes;

    public virtual void Init() {
        SetNetworkState(ConnectState.CS_NONE);
        (m_eConnectErrorType, m_kSocket) = (ConnectErrorType.CET_NONE, null);
        (m_lLastReceiveTime, m_iReConnectTimes) = (0, 0);
        (m_bWaitConnect, m_bReceiveFlag) = (false, true);
        (m_kServerSessionLuaCallback, m_kConnectionSuccessfulCallback) = (null, null);
    }

    /// <summary>Who gets the messages: head, length and bytes. The head is used again for the next one.</summary>
    public void SetSessionLuaCallback(Action<NW_MessageHead, int, byte[]> kLuaCallback) {
        // The first callback stays until Init; a second one is only logged.
        if (m_kServerSessionLuaCallback == null) m_kServerSessionLuaCallback = kLuaCallback;
        else Log.Error("[NW_ConnectSession:SetSessionLuaCallback] There have an other lua session callback.");
    }

    public void SetConnectionSuccessfulCallback(Action kluaCallback) {
        if (m_kConnectionSuccessfulCallback == null) m_kConnectionSuccessfulCallback = kluaCallback;
        else Log.Error("[NW_ConnectSession:SetConnectionSuccessfulCallback] There have an other callback.");
    }

    public virtual void ConnectToServer(string kIP, int iPort) {
        Log.Info($"Connect to {kIP}:{iPort}");
        if (m_eConnectState is not (ConnectState.CS_NONE or ConnectState.CS_DISCONNECT)) {
            Log.Error("[NW_SessionBase:ConnectToServer] Network state error!!");
            return;
        }
        // An attempt can still be open here if ClearSession or SetNetworkState put the state back
        // meanwhile. After 3 seconds the call does nothing; after 6 the old socket is closed and a
        // new attempt begins.
        if (m_bWaitConnect) {
            if (Time.Real - m_fStartWaitConnect < ConnectSeconds) return;
            CloseSocket(ConnectErrorType.CET_TIMEOUT);
        }
        (m_bWaitConnect, m_fStartWaitConnect) = (true, Time.Real);
        m_kReceiveBuffer.Init(5 * m_iBuffSize);         // nothing of an earlier connection
        Log.Info($"[NW_SessionBase:ConnectToServer] Start connect to {kIP}:{iPort}");
        try {
            var to = new IPEndPoint(IPAddress.Parse(kIP), iPort);
            if (to.AddressFamily != AddressFamily.InterNetwork) throw new FormatException($"{kIP} is no IPv4 address");
            var socket = m_kSocket = new(AddressFamily.InterNetwork, SocketType.Stream, ProtocolType.Tcp) {
                SendBufferSize = m_iBuffSize, ReceiveBufferSize = m_iBuffSize
            };
            // Set before the task starts, or it could overwrite the CS_CONNECTED of a quick
            // connection.
            SetNetworkState(ConnectState.CS_CONNECTING);
            _ = Task.Run(() => _connected(socket, to));
        } catch (Exception e) when (e is SocketException or FormatException or ArgumentException) {
            Log.Error($"[NW_SessionBase:ConnectToServer] Connect exception msg is:{e.Message}");
            // A bad address ends here too, so the state becomes CS_DISCONNECT and another try is
            // possible.
            CloseSocket(ConnectErrorType.CET_CONNECT_ERROR);
        }
    }

    protected virtual async Task _connected(Socket socket, IPEndPoint to) {
        try {
            await socket.ConnectAsync(to);
            if (m_kSocket != socket) return;            // closed meanwhile
            // Must be set before CS_CONNECTED: OnUpdate would otherwise measure from an old time,
            // or from 0 after Init, and close the new link for silence.
            m_lLastReceiveTime = DateTime.Now.Ticks;
            (m_bReceiveFlag, m_bWaitConnect) = (true, false);
            Log.Info($"[NW_SessionBase:_connected] Socket[{to}] connect success.");
            SetNetworkState(ConnectState.CS_CONNECTED);
            // This runs on a pool thread, so the callback is queued; its field is read only when
            // the queued action runs.
            QueueOnMainThread.Tell(() => m_kConnectionSuccessfulCallback.Tell());
        } catch (Exception e) when (e is SocketException or ObjectDisposedException) {
            if (m_kSocket != socket) return;
            Log.Error($"[NW_SessionBase:_connected] Socket connect error:{e.Message}");
            CloseSocket(ConnectErrorType.CET_CONNECT_ERROR);
        }
    }

    /// <summary>A message of at most 65,527 bytes.</summary>
    public virtual void SendMessage(uint uiMsgTypeID, byte[]? akBody, uint uiMsgFlag = 0) {
        // Without a connection the message is dropped silently.
        if (m_eConnectState != ConnectState.CS_CONNECTED || m_kSocket is not { } socket) return;
        // The size in the head counts the head itself, as _processReceivedMessage expects; a null
        // body sends the head alone.
        int size = NW_MessageHead.MsgHeadSize + (akBody?.Length ?? 0);
        if (size > m_iBuffSize) throw new ArgumentException($"A message of {size} bytes is too long", nameof(akBody));
        var stream = new MemoryStream(size);
        using var writer = new BinaryWriter(stream, Encoding.UTF8);
        new NW_MessageHead(uiMsgTypeID, (uint)size).Encode(writer);
        if (akBody != null) NW_Helper.SerializeToStream(stream, 0, akBody);
        Log.Info($"Send Message to server. size:{size}");
        try { socket.Send(stream.GetBuffer().AsSpan(0, size)); } catch (Exception e) when (e is SocketException or ObjectDisposedException) {
            CloseSocket(ConnectErrorType.CET_CONNECT_LOST);
        }
    }

    /// <summary>With the local time in ticks of 100 ns.</summary>
    public virtual void OnUpdate(long lCurrentTick) {
        // A pause also stops receiving and handing out messages, not only the check for silence.
        if (m_eConnectState != ConnectState.CS_CONNECTED || m_bAppPause) return;
        if (lCurrentTick - m_lLastReceiveTime > silence.Ticks) {
            CloseSocket(ConnectErrorType.CET_TIMEOUT);
            return;
        }
        if (m_bReceiveFlag && m_kSocket is { } socket) {
            // Cleared before the task starts, so that the next frame doesn't start a second one.
            m_bReceiveFlag = false;
            _ = Task.Run(() => Receive(socket));
        }
        _processReceivedMessage();
    }

    async Task Receive(Socket socket) {
        try {
            int length = await socket.ReceiveAsync(m_akReadData);
            // Bytes of a closed connection must not get into the buffer of its successor.
            if (m_kSocket != socket) return;
            Log.Info($"[NW_SessionBase:_endReceive] Receive msg length is:{length}");
            // Zero bytes mean that the other side has ended its stream.
            if (length == 0) {
                Log.Error("[NW_SessionBase:_endReceive] Connect error: receive msg length is 0.");
                CloseSocket(ConnectErrorType.CET_CONNECT_LOST);
            } else if (!m_kReceiveBuffer.AppendData(m_akReadData, length)) {
                // A gap would shift all later messages.
                Log.Error("More has arrived than anybody reads; the connection is closed");
                CloseSocket(ConnectErrorType.CET_CONNECT_ERROR);
            } else {
                m_lLastReceiveTime = DateTime.Now.Ticks;
                // Only now, when the bytes are in m_kReceiveBuffer, may another Receive overwrite
                // m_akReadData.
                m_bReceiveFlag = true;
            }
        } catch (Exception e) when (e is SocketException or ObjectDisposedException) {
            if (m_kSocket != socket) return;
            Log.Error($"[NW_SessionBase:_endReceive] Receive msg error,close socket:{e.Message}");
            CloseSocket(ConnectErrorType.CET_CONNECT_ERROR);
        }
    }

    protected virtual void _processReceivedMessage() {
        using var reader = new BinaryReader(new MemoryStream(m_akReceiveHeadData));
        // GetData leaves the head in the buffer, so a message that isn't complete yet is looked at
        // again in the next frame.
        while (m_kReceiveBuffer.GetData(m_akReceiveHeadData, NW_MessageHead.MsgHeadSize)) {
            reader.BaseStream.Position = 0;
            m_kReceiveMsgHead.Decode(reader);
            // As a long, a size smaller than the head gives a negative number instead of a huge
            // one.
            long body = (long)m_kReceiveMsgHead.m_usSize - NW_MessageHead.MsgHeadSize;
            // Checked before waiting for the rest, since the buffer was set up with this same size
            // and the wait might never end.
            if (m_kReceiveMsgHead.m_usSize > 5 * m_iBuffSize) {
                Log.Error($"A message of {m_kReceiveMsgHead.m_usSize} bytes can't be taken; the connection is closed");
                CloseSocket(ConnectErrorType.CET_CONNECT_ERROR);
                return;
            }
            if (m_kReceiveBuffer.GetBuffValidSize() < m_kReceiveMsgHead.m_usSize) return;
            m_kReceiveBuffer.PopData(NW_MessageHead.MsgHeadSize);
            // Only the head has been taken out then, and reading goes on right behind it.
            if (body < 0)
                Log.Error($"Recv Buff error, MsgHead.m_usSize = {m_kReceiveMsgHead.m_usSize}|MsgHead.m_usMsgType = {m_kReceiveMsgHead.m_uiMsgTypeID}");
            else {
                // A new array for each message, unlike the head; a body of 0 bytes arrives as an
                // empty array.
                var bytes = new byte[body];
                m_kReceiveBuffer.PopData(bytes, bytes.Length);
                _handleRecvMessage(m_kReceiveMsgHead, bytes.Length, bytes);
            }
            m_kReceiveBuffer.Regroup();
        }
    }

    public virtual void _handleRecvMessage(NW_MessageHead kMessageHead, int iMessageBodySize, byte[] kBuffer) =>
        m_kServerSessionLuaCallback.Tell(kMessageHead, iMessageBodySize, kBuffer);

    public virtual void CloseSocket(ConnectErrorType iErrorType) {
        SetNetworkState(ConnectState.CS_DISCONNECT);
        var socket = m_kSocket;
        (m_eConnectErrorType, m_kSocket, m_bReceiveFlag, m_bWaitConnect) = (iErrorType, null, true, false);
        // Disposing comes last: it wakes a waiting connect or receive with an exception, and that
        // task must already find m_kSocket changed to stay quiet.
        socket?.Dispose();
    }

    public void SetNetworkState(ConnectState iNetworkState) {
        (m_eConnectState, m_lCurrentStateStartTime) = (iNetworkState, DateTime.Now.Ticks);
        if (iNetworkState == ConnectState.CS_CONNECTED) m_iReConnectTimes = 0;
    }

    /// <summary>
    /// Only the state goes back; socket, buffer and a waiting attempt stay as they are.
    /// </summary>
    public void ClearSession() => SetNetworkState(ConnectState.CS_NONE);

    /// <summary>While it is paused, silence doesn't end it.</summary>
    public void SetOnApplicationPause(bool bPause) {
        // Before the flag, so that after a pause of 60 seconds the next OnUpdate doesn't take it
        // for silence.
        if (!bPause) m_lLastReceiveTime = DateTime.Now.Ticks;
        m_bAppPause = bPause;
    }

    /// <summary>
    /// Both share one flag, so gaining focus also ends a pause set directly.
    /// </summary>
    public void SetOnApplicationFocus(bool bFocus) => SetOnApplicationPause(!bFocus);

    public int ReconnectCount => m_iReConnectTimes;
    public void ClearReconnectCount() => m_iReConnectTimes = 0;
    /// <summary>
    /// The session doesn't reconnect by itself; its owner counts the tries here, and a successful
    /// connection sets them to 0.
    /// </summary>
    public void AddReconnectCount() => m_iReConnectTimes++;
    public ConnectState CurrentConnectState => m_eConnectState;
    /// <summary>
    /// Keeps the reason of the last CloseSocket until the next one or Init, even while a later
    /// connection is up.
    /// </summary>
    public ConnectErrorType CurrentConnectErrorType => m_eConnectErrorType;
    public long GetCurrentStateStartTime() => m_lCurrentStateStartTime;
}
