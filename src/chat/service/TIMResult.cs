namespace Client.Chat;

/// <summary>What a service says at once. Only the first one lets a request go on.</summary>
public enum TIMResult { TIM_SUCC, NoService, NoKey, NotRunning }
