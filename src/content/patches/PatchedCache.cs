using Vexmoor.Base;
using Vexmoor.Runtime.NewRuntimeSystem;

namespace Client.Content;

/// <summary>Knows the files of the patch folder. They go before the shipped ones of the same name.</summary>
public class PatchedCache : Singleton<PatchedCache> {
    public override bool Init() {
        if (!IsInited) PatchManifestRuntime.VerifyAtStart();
        return base.Init();
    }

    /// <summary>It lies in the patch folder, and the signed list names it as it is; any thread.</summary>
    public bool IsFilePatched(string? fileName) => !string.IsNullOrEmpty(fileName) && PatchManifestRuntime.IsPatched(fileName);

    /// <summary>A file has come to the patch folder. It counts only if the signed list accepts it; any thread.</summary>
    public void AddFile(string? fileName) { if (!string.IsNullOrEmpty(fileName)) PatchManifestRuntime.Admit(fileName); }

    public void RemoveFile(string? fileName) { if (!string.IsNullOrEmpty(fileName)) PatchManifestRuntime.Forget(fileName); }

    public void ClearCache() => PatchManifestRuntime.ForgetAll();
}
