namespace Client.Content;

/// <summary>Who delivered a script module.</summary>
public enum RecoverySourceKind { EditorSource, ReconstructedPayload, OfficialPayload, RecoveredBaseline }

/// <summary>Where a script module lies.</summary>
public sealed class RecoveryLuaResolution(string logicalModule, string payloadPath, string payloadLogicalPath) {
    public string LogicalModule => logicalModule;
    public RecoverySourceKind Provider => RecoverySourceKind.ReconstructedPayload;
    public string PayloadPath => payloadPath;
    public string PayloadLogicalPath => payloadLogicalPath;
    public string SourceSha256 => "";
    public string PayloadSha256 => "";
    public string CompilerEvidenceId => "";
    public string ChunkName => "@" + logicalModule + ".lua";

    public byte[] ReadPayloadBytes() => File.ReadAllBytes(payloadPath);

    public string CreateDiagnosticMessage(int payloadLength) =>
        $"module={LogicalModule} provider={Provider} sourceSha256={SourceSha256} payloadSha256={PayloadSha256} compilerEvidenceId={CompilerEvidenceId} chunkName={ChunkName} payloadLength={payloadLength}";
}
