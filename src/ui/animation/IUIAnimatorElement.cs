namespace UIAnimation;

/// <summary>Something that moves by itself when a trigger asks for it.</summary>
public interface IUIAnimatorElement {
    /// <summary>Seconds that it takes.</summary>
    float length { get; }
    /// <summary>Begins.</summary>
    void PlayAnim();
    /// <summary>Goes to its end.</summary>
    void FinishAnim();
    /// <summary>Goes back to its beginning.</summary>
    void ResetAnim();
    /// <summary>Shows a moment.</summary>
    void SimulateAnim(float time);
}
