namespace Engine.Scenes;

/// <summary>The stages of a frame, in their order.</summary>
public enum FrameStage {
    /// <summary>Window events, devices, pointer events.</summary>
    Input,
    /// <summary>Posted work, operations, gestures, reports of sounds and videos.</summary>
    Requests,
    /// <summary>As often as due: fixed steps of components, then physics.</summary>
    FixedStep,
    /// <summary>The game.</summary>
    Update,
    /// <summary>Routines.</summary>
    Routines,
    /// <summary>Animators, timelines, puppets.</summary>
    Animation,
    /// <summary>What follows the movement: cameras, particles, places of sounds.</summary>
    LateUpdate,
    /// <summary>Layout of the user interface, then its geometry.</summary>
    Layout,
    /// <summary>The last moment to finish what is drawn.</summary>
    BeforeRender,
    /// <summary>The cameras, then what lies over them.</summary>
    Render,
    /// <summary>Developer panels.</summary>
    Gui,
    /// <summary>The picture goes to the window; what is to go, goes.</summary>
    EndOfFrame
}
