using System.Collections;
using Engine;

namespace Client.Content;

/// <summary>Lets the client run on content that was checked.</summary>
public static class RecoveryAndroidRuntimeBootstrap {
    /// <summary>Calls one of the two back, once.</summary>
    public static IEnumerator Initialize(RecoveryContentRoot root, Action<RecoveryContentRoot> completed, Action<string> failed) {
        string digest = "";
        yield return RecoveryBootstrapReader.ReadText(Folders.Shipped, "Recovery/rodavadezov-tree.sha256", text => digest = text.Trim(), static _ => { });
        try { root.Use(digest); } catch (RecoveryPolicyException e) {
            failed(e.Code);
            yield break;
        }
        completed(root);
    }
}
