using System.Runtime.CompilerServices;
using Client.Base;

namespace Stage.Tests;

static class GameLayers {
    /// <summary>The numbers of layers stay as they are when somebody first asks for one: here, as in the game, after they have names.</summary>
    [ModuleInitializer]
    internal static void Name() {
        SceneLayers.Register();
        RuntimeHelpers.RunClassConstructor(typeof(UT_Layer).TypeHandle);
    }
}
