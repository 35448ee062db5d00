using System.Collections;
using System.Globalization;
using Engine.Assets;

namespace Vexmoor.Tidecore;

/// <summary>Reads what the build says of its code updates, and its version.</summary>
public sealed class TidecoreLoadLocalWork() : BaseTidecoreWork("LoadLocal") {
    public override IEnumerator Execute(TidecoreContext context) {
        LogInfo("Loading local config...");
        LogInfo("LocalDir: " + TidecoreContext.LocalDir);
        context.Config = Asset.BuiltIn<TidecoreConfig>(nameof(TidecoreConfig));
        if (context.Config == null) {
            SetFailed(TidecoreErrorCode.NoLocalConfig, TidecoreErrorHandler.ExitApp, "TidecoreConfig not found");
            yield break;
        }
        LogInfo("TidecoreConfig config DHE assemblies: " + string.Join(", ", context.Config.dheAssemblyNames));
        if (LoadAppVersion(out context.MainVersion)) LogInfo($"MainVersion: {context.MainVersion}");
        else SetFailed(TidecoreErrorCode.NoLocalConfig, TidecoreErrorHandler.ExitApp, "AppVersion file not found");
    }

    /// <summary>The first number of the shipped version.</summary>
    public bool LoadAppVersion(out uint version) {
        version = 0;
        if (Asset.BuiltIn<TextAsset>("AppVersion")?.Text is { } text)
            return uint.TryParse(text.Trim().Split('.')[0], NumberStyles.None, CultureInfo.InvariantCulture, out version);
        LogError("Resource not found: AppVersion");
        return false;
    }
}
