/*
 * Logs one debug line and asserts nothing about the library.
 */
namespace TqSceneSpace;

internal sealed class TesterSceneSpaceDynamic : TesterBase {
    public override void DoTest() => SpaceLog.Debug("[Test] Not implemented yet...");
}
