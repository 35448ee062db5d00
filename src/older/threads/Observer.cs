namespace Brenk.Common;

/// <summary>Is told of changes.</summary>
public interface Observer {
    void update(Observable observable, object? arg);
}
