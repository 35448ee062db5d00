/*
 * Fills the journal's place without recording anything: each write is dropped, and
 * InitializeJournal reports success so that a caller who checks it can go on.
 */
namespace Kestrix.GameHost.Fake;

/// <summary>The store in the process writes often enough.</summary>
sealed class FakeJournal : IJournal {
    public void WriteBaseAsync(string uuid, long version, long term, string collection, byte[] propertyData) { }
    public void WriteBaseEndAsync(string uuid, long version, long term) { }
    public void WriteOperationAsync(string uuid, long version, long term, PropertyChangeSend change) { }
    public void WriteSaveAsync(string uuid, long version, long term) { }
    public void WriteSaveAckAsync(string uuid, long version, long term) { }
    public bool InitializeJournal() => true;
    public void ShutdownJournal() { }
}
