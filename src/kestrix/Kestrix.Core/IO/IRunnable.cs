namespace Kestrix.Core.IO;

/// <summary>One unit of posted work.</summary>
public interface IRunnable {
    void Run();
}
