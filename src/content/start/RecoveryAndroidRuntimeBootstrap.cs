using System.Collections;
using Engine;

namespace Client.Content;

/// <summary>Finds the content that the client runs on.</summary>
public static class RecoveryAndroidRuntimeBootstrap {
    /// <summary>Calls one of the two back, once.</summary>
    public static IEnumerator Initialize(Action<RecoveryContentRoot> completed, Action<string> failed) {
        string digest = "";
        yield return RecoveryBootstrapReader.ReadText(Folders.Shipped, "Recovery/rodavadezov-tree.sha256", text => digest = text.Trim(), static _ => { });
        RecoveryContentRoot root;
        try {
            root = RecoveryContentRoot.Open(digest);
            RecoveryLuaRuntimeContext.Initialize(root.PhysicalRoot);
        } catch (RecoveryPolicyException e) {
            failed(e.Code);
            yield break;
        }
        completed(root);
    }
}
