namespace Client.Stage;

/// <summary>Numbers that flat things share with the scripts.</summary>
public static class CharacterAnimationEnum {
    /// <summary>What is drawn by the dozen without objects of its own.</summary>
    public enum ExtraRender_Type_Enum { Drop, Count }
}
