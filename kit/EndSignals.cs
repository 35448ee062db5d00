using System.Runtime.InteropServices;

namespace Kit;

/// <summary>Ctrl+C, what service managers send, and a terminal that is closed: a server hears of each, and ends by itself.</summary>
sealed class EndSignals(Action end) : IDisposable {
    static readonly PosixSignal[] kinds = [PosixSignal.SIGINT, PosixSignal.SIGTERM, PosixSignal.SIGHUP];

    readonly PosixSignalRegistration[] signals = Array.ConvertAll(kinds, kind => PosixSignalRegistration.Create(kind, signal => {
        signal.Cancel = true;
        end();
    }));

    public void Dispose() => Array.ForEach(signals, static signal => signal.Dispose());
}
