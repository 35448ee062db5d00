namespace Client.Content;

/// <summary>One script module: what it was made of, and where it lies. The keys of the file are the names here.</summary>
public sealed class RecoveryLuaModuleRecord {
    public string? logical_module, source_authority, source_relative_path, source_evidence_id, source_evidence_relative_path;
    public string? source_sha256, compiler_evidence_id, payload_relative_path;
    public long payload_size;
    public string? payload_sha256, chunk_name, selected_provider, status;
}
