/*
 * Takes a content root from found to usable: Initialize has the shipped descriptor read as text,
 * and Open lets the root prove itself against it before the runtime hears of any folder. Only then
 * are packs, language and the Lua context set up, the last with the reader that the root made
 * while opening. Failures travel as code strings, and an empty string means success.
 */
using System.Collections;
using System.Text.Json;
using Engine;
using Vexmoor;

namespace Client.Content;

/// <summary>Lets the client run on content that was checked.</summary>
public static class RecoveryAndroidRuntimeBootstrap {
    const string StagedLanguage = "chinesesimplified";

    /// <summary>Calls one of the two back, once.</summary>
    public static IEnumerator Initialize(RecoveryContentRoot root, Action<RecoveryContentRoot> completed, Action<string> failed) {
        string text = "", error = "";
        yield return RecoveryBootstrapReader.ReadText(
            Folders.Shipped, "Recovery/" + RecoveryContentLayout.Bootstrap, read => text = read, code => error = code);
        // Both strings are filled by the callbacks of the nested enumerator, so whoever runs this
        // must finish that one before resuming here.
        if (error.Length == 0) error = Open(root, text);
        if (error.Length == 0) completed(root); else failed(error);
    }

    static string Open(RecoveryContentRoot root, string text) {
        try {
            // TryOpen must come first, because it sets root.Reader, which the Lua context below
            // needs.
            if (!root.TryOpen(Json.Read<RecoveryBootstrapDescriptor>(text), out string error)) return error;
            // What is shipped lies where the runtime looks anyway, and in all languages.
            if (root.IsStaged) {
                RuntimeConst.SetRecoveryVFSPath(ResolveVfsRootForTests(root.PhysicalRoot));
                ApplyAssetLanguagePolicy();
            } else AssetMetaMapper.Instance.SetCurrentLanguage(AppConst.LanguageOfFiles(AppConst.DefaultLanguage));
            return RecoveryLuaRuntimeContext.TryInitialize(root.Reader, out string? refused) ? "" : refused!;
        } catch (JsonException) { return "recovery_bootstrap_invalid"; } catch (RecoveryPolicyException e) { return e.Code; }
    }

    /// <summary>The packs of a staged content root.</summary>
    public static string ResolveVfsRootForTests(string? contentRoot) {
        if (string.IsNullOrWhiteSpace(contentRoot)) throw new RecoveryPolicyException("android_recovery_content_root_missing");
        string root = Path.GetFullPath(contentRoot).TrimEnd('/', '\\');
        // The inner call runs first, so a missing content root is reported before a missing pack
        // folder: "/data/v1/" is trimmed, checked, then gives "/data/v1/VFS".
        return Checked(Path.Combine(Checked(root, "android_recovery_content_root_missing"), "VFS"), "android_recovery_vfs_root_missing");

        static string Checked(string folder, string missing) =>
            !Directory.Exists(folder) ? throw new RecoveryPolicyException(missing)
            : !File.GetAttributes(folder).HasFlag(FileAttributes.ReparsePoint) ? folder
            : throw new RecoveryPolicyException("android_recovery_vfs_root_symlink_unsupported");
    }

    /// <summary>Staged content has one language until the game chooses another.</summary>
    public static void ApplyAssetLanguagePolicy() {
        // Parsed before anything is set, so an unknown name leaves the present language alone.
        if (!RuntimeUtils.ParseLanguageDynamicId(StagedLanguage, out ushort id))
            throw new RecoveryPolicyException("android_recovery_asset_language_policy_invalid");
        AppConst.SetRecoveryDefaultLanguage(StagedLanguage);
        AssetMetaMapper.Instance.SetCurrentLanguage(StagedLanguage);
        // Reads the id back, since the mapper must really have switched before packs are used.
        if (AssetMetaMapper.LanguageId != id) throw new RecoveryPolicyException("android_recovery_asset_language_policy_failed");
    }
}
