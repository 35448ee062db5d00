using Client.UI;
using Engine;
using Engine.Maths;
using Engine.Scenes;

namespace UIAnimation;

/// <summary>Moves animations by what happens, not by the clock: how far a list has scrolled, where the pointer is, how large the screen is.</summary>
public sealed partial class UIAnimationTriggerBinder : Component, IRenewed {
    const int DrivenKey = 1;

    [Stored] public List<BindInfo> bindInfos = [];

    bool isUsedAgain;

    /// <summary>One trigger, and the formula that says which moment it shows.</summary>
    [Stored] public sealed partial class BindInfo {
        static readonly ExpressionParser _parser = new();

        readonly List<float> parameters = [];

        /// <summary>x0, x1, … of the formula.</summary>
        public List<BindPropertyInfo> properties = [];
        public string formula = "x0";
        /// <summary>Values of the formula from here to there …</summary>
        public float minValue, maxValue = 1;
        public UIAnimationCommonTrigger? trigger;
        public int triggerIndex;
        /// <summary>… show the seconds from here to there.</summary>
        public float minTime, maxTime = 1;
        /// <summary>Bends the way between; without keys it is straight.</summary>
        public Curve? curve;
        /// <summary>Values beyond count too.</summary>
        public bool isAlwaysAnimate;

        UIAnimTrigger? Trigger => trigger.Alive() && (uint)triggerIndex < (uint)trigger.TriggerList.Count ? trigger.TriggerList[triggerIndex] : null;

        /// <summary>Takes the trigger from the clock, or gives it back.</summary>
        public void TriggerDriven(bool isDriven) => Trigger?.OnDriven(isDriven, DrivenKey);

        /// <summary>Shows the moment that belongs to the values as they are now.</summary>
        public void TriggerSimulate() {
            if (Trigger is not { } driven) return;
            float value = Evaluate(out bool isKnown);
            if (isKnown && (isAlwaysAnimate || value >= minValue && value <= maxValue)) driven.Simulate(GetSimulateTime(value));
        }

        /// <summary>The value of the formula now.</summary>
        public float Evaluate(out bool success) {
            parameters.Clear();
            foreach (var property in properties) parameters.Add(property.GetProperty());
            return Evaluate(formula, parameters, out success);
        }

        /// <summary>The value of a formula. No success: it can't be worked out, or is no number.</summary>
        public static float Evaluate(string? expression, List<float> parameters, out bool success) {
            success = false;
            if (expression == null) return 0;
            _parser.Reset(expression, parameters);
            float value;
            try { value = _parser.ParseExpression(); } catch (InsufficientExecutionStackException) { return 0; }
            success = float.IsFinite(value);
            return success ? value : 0;
        }

        /// <summary>The moment that belongs to a value.</summary>
        public float GetSimulateTime(float value) {
            float way = maxValue != minValue ? (value - minValue) / (maxValue - minValue) : value > maxValue ? 1 : 0;
            return minTime + (curve is { Keys.Count: > 0 } ? curve.At(way) : way) * (maxTime - minTime);
        }
    }

    /// <summary>One frame, for tools.</summary>
    public void EditorUpdate() => OnUpdate();

    void IRenewed.Renew() => isUsedAgain = true;

    protected override void OnCreated() {
        foreach (var bind in bindInfos) foreach (var property in bind.properties) (property.awakeTime, property.sceneNode) = ((float)Time.Game, SceneObject);
    }

    protected override void OnEnabled() {
        if (isUsedAgain) OnCreated();
        isUsedAgain = false;
        foreach (var bind in bindInfos) {
            bind.TriggerDriven(true);
            foreach (var property in bind.properties) property.enableTime = (float)Time.Game;
        }
    }

    protected override void OnUpdate() { for (int i = 0; i < bindInfos.Count; i++) bindInfos[i].TriggerSimulate(); }
    protected override void OnDisabled() { foreach (var bind in bindInfos) bind.TriggerDriven(false); }
}
