namespace Client.Game;

/// <summary>The place of a lock between several programs that update the same content. Here each has its own.</summary>
public class GetUpdateMutexWork(string name) : BasePatchWorkFlow(name);

/// <summary>Where such a lock would be given back.</summary>
public class ReleaseUpdateMutexWork(string name) : BasePatchWorkFlow(name);
