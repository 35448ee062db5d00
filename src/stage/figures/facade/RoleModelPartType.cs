namespace Client.Stage;

/// <summary>What a role is put together from. Masks of parts have a bit for each.</summary>
public enum RoleModelPartType {
    Body, Head, Hair, HeadAccs, FaceAccs, MouthAccs, BackAccs, BodyFx, StepFx, WeaponL, WeaponR, Mount, Special1, Special2, Special3, Special4, Special5,
    /// <summary>Their number, and a part whose kind isn't set yet.</summary>
    Count
}
