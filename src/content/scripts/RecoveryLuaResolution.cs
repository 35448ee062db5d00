/*
 * Joins the record of a script module with its payload, which was read beforehand.
 * NewResourceManager takes the bytes from it and logs its diagnostic message.
 */
using System.Globalization;

namespace Client.Content;

/// <summary>Who delivered a script module.</summary>
public enum RecoverySourceKind { EditorSource, ReconstructedPayload, OfficialPayload, RecoveredBaseline }

/// <summary>A script module that was found, with the very bytes that were checked: the file may change at any time.</summary>
public sealed class RecoveryLuaResolution(RecoveryLuaModuleRecord module, string payloadPath, string payloadLogicalPath, byte[] payload) {
    /// <summary>
    /// The record must be filled in before it comes here, as the "!" checks nothing at run time. A
    /// missing chunk_name is allowed and becomes empty.
    /// </summary>
    public string LogicalModule => module.logical_module!;
    public RecoverySourceKind Provider => RecoverySourceKind.ReconstructedPayload;
    public string PayloadPath => payloadPath;
    public string PayloadLogicalPath => payloadLogicalPath;
    public string SourceSha256 => module.source_sha256!;
    public string PayloadSha256 => module.payload_sha256!;
    public string CompilerEvidenceId => module.compiler_evidence_id!;
    public string ChunkName => module.chunk_name ?? "";

    /// <summary>
    /// Reads no file: each call returns the same array, so a caller that writes into it changes it
    /// for the others.
    /// </summary>
    public byte[] ReadPayloadBytes() => payload;

    /// <summary>
    /// The length comes from the caller, so the log shows what was really handed on, which is not
    /// the payload's length if a native copy failed.
    /// </summary>
    public string CreateDiagnosticMessage(int payloadLength) => string.Create(CultureInfo.InvariantCulture,
        $"module={LogicalModule} provider={Provider} sourceSha256={SourceSha256} payloadSha256={PayloadSha256}")
        + string.Create(CultureInfo.InvariantCulture, $" compilerEvidenceId={CompilerEvidenceId} chunkName={ChunkName} payloadLength={payloadLength}");
}
