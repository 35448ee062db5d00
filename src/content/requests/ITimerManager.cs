namespace Client.Content;

/// <summary>Another clock that the resource runtime may run on.</summary>
public interface ITimerManager {
    Vexmoor.Base.Timer? AddTimer(Action? callback, float delay, int repeatCount, bool useRealTime);
    void RemoveTimer(Vexmoor.Base.Timer? timer);
    void OnTick();
}
