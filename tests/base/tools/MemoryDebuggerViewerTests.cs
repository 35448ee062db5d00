/*
 * Runs the memory panel in a scene object, with its drawing counted, and checks that pressing F9
 * hides it and pressing it again brings it back.
 */
using Engine;
using Engine.Inputs;
using Engine.Scenes;
using Engine.Tests;
using Vexmoor.Base;

namespace Base.Tests;

public sealed class MemoryDebuggerViewerTests : EngineTest {
    sealed class Counting : MemoryDebuggerViewer {
        public int Passes;

        protected override void DrawContent() {
            Passes++;
            DrawBufferFactory();
            DrawNativeFiles();
            DrawMaps();
            DrawWarnings();
        }
    }

    [Fact]
    public void A_key_hides_and_shows_the_panel() {
        var viewer = new SceneObject("viewer").Add<Counting>();
        App.RunFrames(1);
        Assert.True(viewer.Passes > 0);
        foreach (bool isShown in (bool[])[false, true]) {
            SimulatedInput.Press(Key.F9);
            App.RunFrames(1);
            SimulatedInput.Release(Key.F9);
            // Counted from here, as the frame of the key press may still have drawn the panel in
            // its old state.
            viewer.Passes = 0;
            App.RunFrames(3);
            Assert.Equal((isShown, isShown), (viewer.m_bShowWindow, viewer.Passes > 0));
        }
    }
}
