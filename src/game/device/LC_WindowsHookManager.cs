using Vexmoor.Base;

namespace Client.Game;

/// <summary>The place of what the program changes about its window in the system. It changes nothing.</summary>
public class LC_WindowsHookManager : Singleton<LC_WindowsHookManager>;
