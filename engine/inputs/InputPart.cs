namespace Engine.Inputs;

/// <summary>Starts the devices and reads them at the beginning of each frame.</summary>
internal sealed class InputPart : EnginePart {
    public override void Start() {
        if (App.Options.Mode == AppMode.Window) {
            WindowDevices.Start();
            Pads.Start();
        }
        App.FocusChanged += static focused => { if (!focused) DeviceQueue.LetGo(); };
        FrameLoop.AddOwn(FrameStage.Input, static () => { TextInput.BeginFrame(); Devices.BeginFrame(); ActionKeys.Run(); });
        FrameLoop.AddOwn(FrameStage.Requests, Gestures.Run);
    }

    public override void Stop() {
        ActionKeys.Forget();
        Gestures.Forget();
        Pads.Stop();
        WindowDevices.Stop();
        Cursor.Forget();
        TextInput.Forget();
        DeviceQueue.Forget();
        Devices.Forget();
        KeyLabels.Forget();
        Input.MouseIsFinger = false;
    }
}
