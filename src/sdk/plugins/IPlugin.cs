namespace Zk;

/// <summary>A part that may or may not come with a build.</summary>
public interface IPlugin {
    void OnInitialize();
    void Unload();
}
