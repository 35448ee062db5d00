namespace Vexmoor;

/// <summary>Notes the loads between its begin and end, and tells when all of them are done.</summary>
public interface IVexaResLoader : IDisposable {
    void BeginRecord(bool order);
    void EndRecord();
    void OnFinish(Action callback);
}
