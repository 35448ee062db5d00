using Client.Chat;
using Engine;
using Engine.Tests;

namespace Client.Tests.Chat;

/// <summary>Several games may run in one test; what the counter of pairs says of that is left out.</summary>
public abstract class ChatTest : EngineTest {
    protected ChatTest() {
        PairedCallTracker.Forget();
        Log.Written += (text, _, _) => { if (text.StartsWith("[PairedCallTracker]", StringComparison.Ordinal)) Errors.Remove(text); };
    }
}
