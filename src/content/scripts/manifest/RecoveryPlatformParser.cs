/*
 * Turns platform text into enum values through one shared parse, which throws with the caller's
 * error code on null, unknown or differently cased text.
 */
namespace Client.Content;

/// <summary>
/// Numbers are accepted too, so the order of members counts: "2" is AndroidPlayer, and inserting
/// one before it would change that.
/// </summary>
public enum RecoveryBuildTarget { Editor, WindowsStandalone, AndroidPlayer }
public enum RecoveryCpuAbi { WindowsX86_64, Arm64V8a }
public enum RecoveryScriptingBackend { ManagedJit, NativeAot }

/// <summary>Reads what content says of the platform that it is for.</summary>
public static class RecoveryPlatformParser {
    public static RecoveryBuildTarget ParseBuildTarget(string? value) => Parse<RecoveryBuildTarget>(value, "unknown_recovery_build_target");
    public static RecoveryCpuAbi ParseCpuAbi(string? value) => Parse<RecoveryCpuAbi>(value, "unknown_recovery_cpu_abi");
    /// <summary>
    /// "2" parses as a number but is no defined member here, so it throws like an unknown name.
    /// </summary>
    public static RecoveryScriptingBackend ParseScriptingBackend(string? value) => Parse<RecoveryScriptingBackend>(value, "unknown_recovery_scripting_backend");

    /// <summary>By its exact name, or its number.</summary>
    internal static T Parse<T>(string? value, string errorCode) where T : struct, Enum =>
        Enum.TryParse(value, ignoreCase: false, out T parsed) && Enum.IsDefined(parsed) ? parsed : throw new RecoveryPolicyException(errorCode);
}
