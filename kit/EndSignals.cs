using System.Runtime.InteropServices;

namespace Kit;

/// <summary>Ctrl+C, what service managers send, and a terminal that is closed: a server hears of each, and ends by itself.</summary>
sealed class EndSignals(Action end) : IDisposable {
    readonly PosixSignalRegistration[] signals = Array.ConvertAll(
        [PosixSignal.SIGINT, PosixSignal.SIGTERM, PosixSignal.SIGHUP], kind => PosixSignalRegistration.Create(kind, signal => {
        signal.Cancel = true;
        end();
    }));

    public void Dispose() => Array.ForEach(signals, static signal => signal.Dispose());
}
