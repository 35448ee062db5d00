/*
 * Writes one line at each of five log levels and asserts nothing; its error and fatal lines report
 * no failure.
 */
namespace TqSceneSpace;

internal sealed class TesterLog : TesterBase {
    public override void DoTest() {
        SpaceLog.Debug("this is Debug Log Test ....");
        SpaceLog.Info("this is Info Log Test ....");
        SpaceLog.Warn("this is Warn Log Test ....");
        SpaceLog.Error("this is Error Log Test ....");
        SpaceLog.Fatal("this is Fatal Log Test ....");
    }
}
