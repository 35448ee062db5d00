namespace Client.Stage;

/// <summary>Numbers that flat things share with the scripts.</summary>
public static class CharacterAnimationEnum {
    /// <summary>What is drawn by the dozen without objects of its own.</summary>
    public enum ExtraRender_Type_Enum { Drop, Count }

    /// <summary>Flat people are put together of these. They are drawn in this order, each over those before it.</summary>
    public enum CharacterPartType { Body, Head, Weapon, Wing, Trail, Dress, Weapon2, Count }

    /// <summary>What flat people can do.</summary>
    public enum AnimationType {
        Idle, Walking, ReceivingDamage, Sitting, PickingItem, Standby, Dead,
        Attacking1, Attacking2, Attacking3, CastingSpell, Freeze1, Freeze2, Count
    }

    /// <summary>The side of the picture that flat people look to.</summary>
    public enum AnimationTowardType { Bottom, BottomLeft, Left, TopLeft, Top, TopRight, Right, BottomRight, Count }
}
