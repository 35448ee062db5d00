namespace Client.Game;

public enum ELaunchStage { LaunchBefore, Launching, LaunchEnd }
