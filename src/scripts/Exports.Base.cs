using System.Text.RegularExpressions;
using Client.Base;
using GlobalEvent;
using Microsoft.Data.Sqlite;
using Utils;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Scripts;

// Texts, times, tables and events.
[Export(typeof(StringExtension), typeof(EngineExtension), typeof(Html2EngineRich), typeof(UT_SystemHelper), typeof(UT_TimeManager), typeof(UT_Timer), typeof(TimerManager), typeof(Vexmoor.Base.Timer))]
[Export(typeof(Regex), typeof(Match))]
[Export(typeof(SqliteManager), typeof(SqliteAccess))]
[Export(typeof(SqliteDataReader), typeof(GS_Debug), typeof(GlobalEventManager), typeof(IEventHandler), typeof(AppConst), typeof(AppVersion))]
[Export(typeof(GlobalEventType))]
[Export(typeof(GlobalEventArgBase))]
[Export(typeof(FillEvents), Into = typeof(GlobalEventArgBase))]
[Export(typeof(MatchesOfScripts), Into = typeof(StringExtension))]
[Export(typeof(RowsOfScripts), Into = typeof(SqliteDataReader))]
[Export(typeof(GlobalEventArg_PostEffectRequest), typeof(GlobalEventArg_CommonRequest))]
static partial class Exports;
