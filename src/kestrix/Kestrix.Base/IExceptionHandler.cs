namespace Kestrix.Base;

/// <summary>Receives failures that the framework caught, from any thread.</summary>
public interface IExceptionHandler {
    void HandleException(Exception exception);
}
