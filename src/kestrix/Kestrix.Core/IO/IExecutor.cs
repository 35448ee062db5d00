namespace Kestrix.Core.IO;

/// <summary>Runs posted work later, one after another, in the order posted.</summary>
public interface IExecutor {
    void ExecuteAsync(IRunnable task);

    void ExecuteAsync(Action callback);
}
