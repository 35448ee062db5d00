using Client.Scripts;
using Zk;
using ZkNetProbe;

namespace Client.Sdk;

/// <summary>What scripts see of the platform, its accounts and the publisher's notices.</summary>
[Export(typeof(QorvSDKUtil), Without = "_proxy InitHostDelegate HelloNativeToHost FreeNativeMemory NativeReadReadAssetsBytes "
    + "NativeReadReleaseBytes SendBytesToNative ReportSink TryGetProxy GetGlobalLuaTb RetryCheckPermission")]
[Export(typeof(AccountDesk))]
[Export(typeof(ISDKInterface.LoginCallbackInfo), typeof(ISDKInterface.BindCallbackInfo), typeof(ISDKInterface.QorvAccount),
    typeof(ISDKInterface.QorvAccountBindChannels))]
[Export(typeof(HttpDnsUtil), Without = "GetWithHttpDnsTask PostWithHttpDnsTask ReqBodyAsync")]
[Export(typeof(GMTManager), Without = "RunOnMainThread")]
[Export(typeof(VersionNoticeUtil), Without = "Init OnUpdate TryParseListStr")]
[Export(typeof(VersionNotice), typeof(ResUsage), Without = "SetNoticeBaseContent SetNoticeData GetResMap GetRes")]
[Export(typeof(CrashSightHelper), typeof(GPMUtil), typeof(NW_ApkUpdateManager),
    Without = "_onSceneLoad _onSceneUnload CrashSightLog ConvertLogType Updater TryInit")]
[Export(typeof(Env), Without = "InitSDKConfig GetConfigData GetConfig ConfigCheck config HttpDnsJson")]
[Export(typeof(DeviceTools), Without = "GetAllDevicesParam")]
[Export(typeof(NetworkProbe), typeof(PingResult), typeof(TraceResult), typeof(TraceHop))]
[Export(typeof(LanguageManager), typeof(ZkLang))]
static partial class Exports;
