/*
 * Connects a practice client to a gate and lets typed lines drive it until the exit code is known.
 * Run sets the framework up, starts it, asks for the connection and hands over to Play, whose loop
 * does the polling that lets the client's callbacks run. A second thread only collects input and
 * passes it through a queue, so client and trade are touched by the polling thread alone.
 */
using System.Collections.Concurrent;
using System.Net;
using System.Net.Sockets;
using Kestrix.Base;
using Kestrix.Common;
using Kestrix.Core;
using Kestrix.Core.Platform;
using Kestrix.Logging;
using Kestrix.Net;
using Kestrix.Protocol;
using Kit;

namespace Gate;

/// <summary>The practice client in a terminal.</summary>
static class ClientConsole {
    public const string Help = """
          send CALL FIELD=VALUE ...    a call on the gate: send entityMessage methodName="Hello" parameters=pack(1, "two")
          trade COUNT                  so many messages that the gate must give back unchanged
          wait TIME                    before the next command
          quit                         end the connection and the client
        """;

    public static int Run(Arguments arguments) {
        // The address is resolved before the framework starts, so a bad name ends the run with
        // nothing to shut down.
        bool kcp = arguments.Flag("--kcp"), plain = arguments.Flag("--plain"), log = arguments.Flag("--log");
        (string ip, int port) = ParseAddress(arguments.Word() ?? "127.0.0.1");
        arguments.End();

        var traffic = new Traffic(Console.Out);
        LogLevel level = log ? LogLevel.Debug : LogLevel.Warning;
        IOManager.Instance.Initialize(new StartOptions {
            LogOptions = { LogType = LogType.None, LogLevel = level },
            NetworkProvider = kcp ? new KcpNetworkProvider() : new DefaultNetworkProvider(true),
            ConsoleHost = true,
        });
        Log.SetLogger(new NoteLog(traffic, level));
        Utils.GatePublicKey = GateKey.PublicPem;
        IOManager.Instance.Start();
        var client = new PracticeClient(traffic);
        client.Connect(ip, port, plain);
        bool good = Play(client, traffic);
        if (!log) Log.SetLogger(null); // the end of the threads is no news
        IOManager.Instance.Stop();
        // 0 needs an end by quit or by the end of input, with no wrong message in a finished
        // trade; a lost or refused connection gives 1.
        return good ? 0 : 1;
    }

    /// <summary>Polls the framework and runs one typed command after the other; ends with the connection or the last command.</summary>
    static bool Play(PracticeClient client, Traffic traffic) {
        var lines = new BlockingCollection<string>();
        // Reading blocks, so it has its own thread; as a background thread it can't keep the
        // process alive while it still waits for a line.
        new Thread(() => {
            foreach (string line in Prompt.Lines()) lines.Add(line);
            lines.CompleteAdding();
        }) { IsBackground = true }.Start();
        Trade? trade = null;
        long busyUntil = 0;
        bool good = true;
        while (IOManager.Instance.IsRunning() && !client.IsGone) {
            if (IOManager.Instance.Poll() == 0) Thread.Sleep(1);
            // Polling goes on during a wait and before the verdict; only the commands are held
            // back. A refusal is a verdict too.
            if (client.Verdict == null || Loop.Now < busyUntil) continue;
            // A finished trade is settled before the next line is taken, so a quit typed behind it
            // still returns its result.
            if (trade is { IsDone: true }) {
                traffic.Note(trade.ToString());
                good &= trade.Wrong == 0;
                client.EndTrade();
                trade = null;
            }
            // Lines typed during a trade stay in the queue until it is done.
            if (trade != null) continue;
            if (!lines.TryTake(out string? line)) {
                // Nothing to take may just mean that nobody has typed yet; only a completed and
                // emptied queue ends the loop.
                if (lines.IsCompleted) return good;
                continue;
            }
            try {
                (string verb, string rest) = Typed.Split(line.Trim());
                switch (verb) {
                    case "": break;
                    case "quit": return good;
                    case "help": Console.WriteLine(Help); break;
                    case "send": client.Send(rest); break;
                    case "wait": busyUntil = Loop.In(Typed.Time(rest)); break;
                    // A count that is zero, negative or no number fails the condition and ends in
                    // the default case as not understood.
                    case "trade" when int.TryParse(rest, out int count) && count > 0: trade = client.StartTrade(count); break;
                    default: throw new NotationException($"'{line}' is not understood; type help.");
                }
            } catch (NotationException e) {
                Console.WriteLine(e.Message);
            }
        }
        // Reached when the connection or the framework ended before the commands did, which counts
        // as failure even after good trades.
        return false;
    }

    static (string Ip, int Port) ParseAddress(string text) {
        if (IPEndPoint.TryParse(text, out IPEndPoint? known)) return (known.Address.ToString(), known.Port == 0 ? 20000 : known.Port);
        int colon = text.LastIndexOf(':');
        try {
            return (Dns.GetHostAddresses(colon < 0 ? text : text[..colon])[0].ToString(), colon < 0 ? 20000 : Ports.Port(text[(colon + 1)..]));
        } catch (SocketException e) {
            throw new NotationException($"{text}: {e.Message}");
        }
    }
}
