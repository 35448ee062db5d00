namespace Vexmoor.Base;

/// <summary>A component on a pooled scene object that wants to know when it is handed out and taken back.</summary>
public interface IPoolObject {
    void OnGetFromPool();

    void OnReleaseToPool();
}
