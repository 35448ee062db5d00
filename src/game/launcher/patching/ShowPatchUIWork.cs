namespace Client.Game;

/// <summary>Shows the launcher's own panel, once there is one.</summary>
public class ShowPatchUIWork(string name) : BasePatchWorkFlow(name);
