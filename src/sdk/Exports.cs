using Client.Scripts;
using Zk;
using ZkNetProbe;

namespace Client.Sdk;

/// <summary>What scripts see of the platform, its accounts and the publisher's notices.</summary>
[Export(typeof(QorvSDKUtil))]
[Export(typeof(AccountDesk))]
[Export(typeof(ISDKInterface.LoginCallbackInfo), typeof(ISDKInterface.BindCallbackInfo), typeof(ISDKInterface.QorvAccount),
    typeof(ISDKInterface.QorvAccountBindChannels))]
[Export(typeof(HttpDnsUtil))]
[Export(typeof(GMTManager))]
[Export(typeof(VersionNoticeUtil))]
[Export(typeof(VersionNotice), typeof(ResUsage))]
[Export(typeof(CrashSightHelper), typeof(GPMUtil), typeof(NW_ApkUpdateManager))]
[Export(typeof(Env))]
[Export(typeof(DeviceTools))]
[Export(typeof(NetworkProbe), typeof(PingResult), typeof(PingReply), typeof(TraceResult), typeof(TraceHop))]
[Export(typeof(LanguageManager), typeof(ZkLang))]
static partial class Exports;
