/*
 * Ties input to the engine's life: Start opens real devices only in window mode but hooks the
 * frame stage in each mode, and Stop clears the static state.
 */
using Engine.Scenes;

namespace Engine.Inputs;

/// <summary>Starts the devices and reads them at the beginning of each frame.</summary>
internal sealed class InputPart : EnginePart {
    public override void Start() {
        if (AppState.Options.Mode == AppMode.Window) {
            WindowDevices.Start();
            Pads.Start();
        }
        AppState.FocusChanged += static focused => {
            if (!focused) DeviceQueue.LetGo();
            Cursor.FollowFocus();
        };
        // Text input goes first, as Devices drops key presses while TextInput.HasAllKeys; actions
        // go last, as they measure time by Devices.Now.
        FrameLoop.AddOwn(FrameStage.Input, static () => { TextInput.BeginFrame(); Devices.BeginFrame(); ActionKeys.Run(); });
    }

    public override void Stop() {
        ActionKeys.Forget();
        Pads.Stop();
        WindowDevices.Stop();
        Cursor.Forget();
        TextInput.Forget();
        DeviceQueue.Forget();
        Devices.Forget();
        KeyLabels.Forget();
        // Devices.Forget leaves this setting alone.
        Input.MouseIsFinger = false;
    }
}
