/*
 * Runs a suite and gives it its assertions. Run logs a begin line, calls the DoTest that a suite
 * overrides, then logs an end line. The assertions compare and pass the outcome to Check, which
 * logs a pass, or logs the failure and throws. A failure therefore skips the rest of the suite and
 * its end line.
 */
using System.Numerics;

namespace TqSceneSpace;

/// <summary>A suite of the self-check.</summary>
internal abstract class TesterBase {
    protected const float TOLERANCE = 0.001f;

    public string TestName => GetType().Name;

    public void Run() {
        SpaceLog.Info($"============= {TestName} Begin =============");
        DoTest();
        SpaceLog.Info($"============= {TestName} End =============");
    }

    public virtual void DoTest() { }

    /// <summary>
    /// The name loses its first six characters, so TesterLog is shown as Log. A suite class needs a
    /// name of at least six characters, or the slice throws.
    /// </summary>
    protected void Group(string name) => SpaceLog.Info($"[Test] Start testing {TestName["Tester".Length..]} {name}");

    protected static void AreEqual(int expected, int actual, string label) =>
        Check(expected == actual, label, $" - expected value: {expected}, actual value: {actual}");

    /// <summary>
    /// The difference may equal the tolerance. NaN on either side fails, because a comparison with
    /// NaN is false.
    /// </summary>
    protected static void AreEqual(float expected, float actual, string label, float tolerance = TOLERANCE) =>
        Check(MathF.Abs(actual - expected) <= tolerance, label, $" - expected value: {expected}, actual value: {actual}");

    protected static void AreEqual(string expected, string actual, string label) =>
        Check(expected == actual, label, $" - expected value: {expected}, actual value: {actual}");

    /// <summary>
    /// X is checked first, so a wrong X throws before Y is looked at.
    /// </summary>
    protected static void AreEqual(IntVector2 expected, IntVector2 actual, string label) {
        AreEqual(expected.X, actual.X, label + " X");
        AreEqual(expected.Y, actual.Y, label + " Y");
    }

    protected static void AreEqual(Vector2 expected, Vector2 actual, string label) {
        AreEqual(expected.X, actual.X, label + " X", 0.0001f);
        AreEqual(expected.Y, actual.Y, label + " Y", 0.0001f);
    }

    /// <summary>
    /// Compares the axes one by one within TOLERANCE and does not use the == of SpacePosition,
    /// which has rules of its own.
    /// </summary>
    protected static void AreEqual(SpacePosition expected, SpacePosition actual, string label) {
        AreEqual(expected.X, actual.X, label + " X");
        AreEqual(expected.Y, actual.Y, label + " Y");
        AreEqual(expected.Z, actual.Z, label + " Z");
    }

    protected static void IsTrue(bool condition, string label) => Check(condition, label, " - expected true, actual false");
    protected static void IsFalse(bool condition, string label) => Check(!condition, label, " - expected false, actual true");

    private static void Check(bool passed, string label, string difference) {
        if (passed) {
            SpaceLog.Info($"✓ {label}");
            return;
        }
        SpaceLog.Error($"✗ Assertion failed: {label}{difference}");
        throw new InvalidOperationException($"断言失败: {label}");
    }
}
