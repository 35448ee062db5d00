namespace Vexmoor.CustomScene.Runtime.ResourceManagement;

/// <summary>A resource that is wanted, by its bare name.</summary>
public readonly record struct SubsceneResourceRequest(string Path, EVexaResType ResType);
