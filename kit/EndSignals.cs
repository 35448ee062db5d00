using System.Runtime.InteropServices;
using Engine;

namespace Kit;

/// <summary>
/// Graceful shutdown: a server hears of Ctrl+C, of what service managers send and of a closed terminal, and ends by itself. Ctrl+C comes from somebody who
/// can be told something first.
/// </summary>
sealed class EndSignals(Action end, Action? interrupted = null) : IDisposable {
    static readonly PosixSignal[] kinds = [PosixSignal.SIGINT, PosixSignal.SIGTERM, PosixSignal.SIGHUP];

    readonly PosixSignalRegistration[] signals = Array.ConvertAll(kinds, kind => PosixSignalRegistration.Create(kind, signal => {
        signal.Cancel = true;
        (kind == PosixSignal.SIGINT ? interrupted ?? end : end).Tell();
    }));

    public void Dispose() => Array.ForEach(signals, static signal => signal.Dispose());
}
