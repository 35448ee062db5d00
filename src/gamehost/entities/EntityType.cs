namespace Kestrix.GameHost;

/// <summary>How others reach an entity: by its mailbox, or by its id alone, wherever it lives.</summary>
public enum EntityType {
    Normal,
    Avatar,
}
