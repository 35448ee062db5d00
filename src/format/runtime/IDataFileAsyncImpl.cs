namespace Format;

/// <summary>Marks a loader that reads a data file piece by piece while it is open.</summary>
public interface IDataFileAsyncImpl;
