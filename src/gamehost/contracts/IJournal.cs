namespace Kestrix.GameHost;

/// <summary>
/// Writes down what changes in entities between two saves, so that a crash loses nothing. Nobody waits for it. Version and term are
/// those of the entity's stored document.
/// </summary>
public interface IJournal {
    void WriteBaseAsync(string uuid, long version, long term, string collection, byte[] propertyData);
    void WriteBaseEndAsync(string uuid, long version, long term);
    void WriteOperationAsync(string uuid, long version, long term, PropertyChangeSend change);
    void WriteSaveAsync(string uuid, long version, long term);
    void WriteSaveAckAsync(string uuid, long version, long term);
    bool InitializeJournal();
    void ShutdownJournal();
}
