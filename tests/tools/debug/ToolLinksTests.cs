/*
 * Tests two links from the tools to the outside. The first is the connection to a test server,
 * played here by a local listener that sends raw bytes and decodes the answers with Read. The
 * second is the git helper, run against real repositories in the temporary folder, which Commit
 * and Git prepare. The client works only while frames run, so the server's side waits with
 * App.RunUntil before it reads.
 */
using System.Buffers.Binary;
using System.Diagnostics;
using System.Net;
using System.Net.Sockets;
using System.Text;
using Client.Tools;
using Engine;
using Engine.Tests;
using ZkQS;

namespace Client.Tests;

public sealed class ToolLinksTests : EngineTest {
    [Fact]
    public void The_test_server_asks_and_is_answered() {
        UT_ConnectGm.StartRecordScene();                // a scene that never came in the run before
        // The recording begun above must not reach into the new run; the "-1" for deltaLoadTime
        // further down proves it.
        App.Stop();
        App.Start(new() { Mode = AppMode.Headless, PersistentFolder = TemporaryFolder });
        // Port 0 lets the system choose a free one, which is then read from LocalEndpoint.
        using var listener = new TcpListener(IPAddress.Loopback, 0);
        listener.Start();
        UT_ConnectGm.Instance.ConnectGm("127.0.0.1", ((IPEndPoint)listener.LocalEndpoint).Port);
        using var server = listener.AcceptTcpClient();
        // A missing answer fails the test after ten seconds instead of hanging it.
        server.ReceiveTimeout = 10_000;
        var stream = server.GetStream();
        // Twelve bytes are the whole greeting: a head of eight and a payload of four.
        Assert.True(App.RunUntil(() => server.Available >= 12));
        Assert.Equal((UT_ConnectGm.MessageType.ClientType, "\0\0\0\0"), Read(stream));

        stream.Write([0, 0]);                           // a length in two pieces, of a message without a payload
        // The client meets half a length here and must keep the two bytes until the other six
        // complete the head.
        App.RunFrames(2);
        stream.Write([0, 0, 0, 0, 0, (byte)UT_ConnectGm.MessageType.CheckResult]);
        Assert.True(App.RunUntil(() => server.Available >= 8));
        var (type, report) = Read(stream);
        Assert.Equal(UT_ConnectGm.MessageType.CheckResult, type);
        Assert.Contains("\"deltaLoadTime\":\"-1\"", report);

        Assert.Contains("\"avgFps\":\"-1\"", Measured(10));            // too few for a rate
        Assert.DoesNotContain("-", Measured(60));

        // Records the given number of frames between a start and a stop message and returns the
        // report. Old data is cleared first, and the frames begin only once the recorder exists;
        // otherwise some would pass before the recording and the count would be wrong.
        string Measured(int frames) {
            var record = QS_ProfilerRecord.Instance;
            record.ClearRecord("UWA");
            stream.Write([0, 0, 0, 0, 0, 0, 0, (byte)UT_ConnectGm.MessageType.StartPerformance]);
            Assert.True(App.RunUntil(() => record.TryGetRecorder("UWA", 0, out _)));
            for (int i = 0; i < frames; i++) {
                App.RunFrames(1);
                record.Update();
            }
            stream.Write([0, 0, 0, 0, 0, 0, 0, (byte)UT_ConnectGm.MessageType.StopPerformance]);
            Assert.True(App.RunUntil(() => server.Available >= 8));
            return Read(stream).Item2;
        }

        // The head announces 0x7F000000 bytes, over two thousand million. The client has to hang
        // up rather than wait for them.
        stream.Write([0x7F, 0, 0, 0, 0, 0, 0, 7]);      // far too long
        Assert.True(App.RunUntil(() => !UT_ConnectGm.Instance.IsConnected));
    }

    /// <summary>
    /// A message is a length and a type, four bytes each with the highest first, then the payload.
    /// The length counts the payload alone: 0, 0, 0, 4 means that four bytes follow the head.
    /// ReadExactly blocks until everything has come.
    /// </summary>
    static (UT_ConnectGm.MessageType, string) Read(NetworkStream stream) {
        byte[] head = new byte[8];
        stream.ReadExactly(head);
        byte[] payload = new byte[BinaryPrimitives.ReadInt32BigEndian(head)];
        stream.ReadExactly(payload);
        return ((UT_ConnectGm.MessageType)BinaryPrimitives.ReadInt32BigEndian(head.AsSpan(4)), Encoding.ASCII.GetString(payload));
    }

    [Fact]
    public void Only_commits_of_the_others_are_news() {
        string origin = Path.Combine(TemporaryFolder, "origin"), copy = Path.Combine(TemporaryFolder, "copy");
        Directory.CreateDirectory(origin);
        // The branch is named here, so the machine's own default for new repositories doesn't
        // matter.
        Git(origin, "init", "-q", "-b", "master");
        Commit(origin, "first");
        Git(TemporaryFolder, "clone", "-q", origin, copy);
        Commit(copy, "own");
        // The copy is ahead of its origin by one commit, which is no news.
        Assert.False(UT_GitHelper.IsRemoteUpdate(copy));
        Commit(origin, "second");
        // Nothing was fetched since the commit in origin, so the helper has to ask the remote
        // itself. Both sides now have a commit the other lacks, and that still counts as an
        // update.
        Assert.True(UT_GitHelper.IsRemoteUpdate(copy));
        File.WriteAllText(Path.Combine(copy, "first"), "changed");
        Assert.True(UT_GitHelper.ForceDiscard(copy));
        // Commit writes a file's name into it, so "first" is the committed text.
        Assert.Equal("first", File.ReadAllText(Path.Combine(copy, "first")));
        // A folder that doesn't exist gives false, not an exception.
        Assert.False(UT_GitHelper.Pull(Path.Combine(TemporaryFolder, "nowhere")));
    }

    [Fact]
    public void Nobody_is_asked_for_a_password() {
        // The password window below is a shell script with Unix file rights.
        if (OperatingSystem.IsWindows()) return;
        using var server = new TcpListener(IPAddress.Loopback, 0);
        server.Start();
        // Answers each request with 401, which makes git look for a name and a password. The loop
        // ends when the listener is disposed and the accept throws.
        _ = Task.Run(async () => {
            while (true) {
                using var client = await server.AcceptTcpClientAsync();
                await client.GetStream().ReadAtLeastAsync(new byte[4096], 1);
                await client.GetStream().WriteAsync(System.Text.Encoding.ASCII.GetBytes("HTTP/1.1 401 No\r\n"
                    + "WWW-Authenticate: Basic realm=\"x\"\r\nContent-Length: 0\r\nConnection: close\r\n\r\n"));
            }
        });
        string window = Path.Combine(TemporaryFolder, "window"), copy = Path.Combine(TemporaryFolder, "copy");
        // If git opens this window, the script leaves a file beside itself, named after it with
        // ".asked" added.
        File.WriteAllText(window, "#!/bin/sh\ntouch \"$0.asked\"\n");
        File.SetUnixFileMode(window, UnixFileMode.UserRead | UnixFileMode.UserExecute);
        Directory.CreateDirectory(copy);
        Git(copy, "init", "-q");
        Git(copy, "remote", "add", "origin", $"http://127.0.0.1:{((IPEndPoint)server.LocalEndpoint).Port}/x");
        // The variable holds for the whole process and is inherited by git, so the former value is
        // put back whatever happens.
        string? usual = Environment.GetEnvironmentVariable("SSH_ASKPASS");
        Environment.SetEnvironmentVariable("SSH_ASKPASS", window);
        try { Assert.False(UT_GitHelper.IsRemoteUpdate(copy)); } finally { Environment.SetEnvironmentVariable("SSH_ASKPASS", usual); }
        Assert.False(File.Exists(window + ".asked"));
    }

    /// <summary>
    /// The name serves as file, content and message. The author is given on the command line, so it
    /// works on a machine where git knows no user.
    /// </summary>
    static void Commit(string folder, string name) {
        File.WriteAllText(Path.Combine(folder, name), name);
        Git(folder, "add", "-A");
        Git(folder, "-c", "user.name=a", "-c", "user.email=a@b", "commit", "-q", "-m", name);
    }

    static void Git(string folder, params string[] arguments) {
        using var git = Process.Start(new ProcessStartInfo("git", arguments) { WorkingDirectory = folder })!;
        Assert.Equal(0, git.Ends());
    }
}
