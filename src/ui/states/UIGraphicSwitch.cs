using Engine;
using Engine.Scenes;
using Engine.UI;
using MemoryPack;

namespace Client.UI;

/// <summary>Puts an element into one of its stored states. Content files write them down under "states", a list of values for each property.</summary>
public sealed partial class UIGraphicSwitch : Component, IRenewed {
    const int MostChangesInside = 8;

    /// <summary>What the states change. Those that are missing are looked for on its object.</summary>
    [Stored] public Graphic? Graphic;
    /// <summary>See <see cref="Graphic"/>.</summary>
    [Stored] public LayoutGroup? LayoutGroup;
    /// <summary>See <see cref="Graphic"/>.</summary>
    [Stored] public UIGroup? CanvasGroup;
    /// <summary>See <see cref="Graphic"/>.</summary>
    [Stored] public UITransparent? UITransparent;
    /// <summary>See <see cref="Graphic"/>.</summary>
    [Stored] public Label? TMPText;
    /// <summary>See <see cref="Graphic"/>.</summary>
    [Stored] public LayoutElement? LayoutElement;
    /// <summary>See <see cref="Graphic"/>.</summary>
    [Stored] public Button? Button;

    /// <summary>A group that collects its members passes it over.</summary>
    [Stored] public bool excludeFromGroupAutoRefresh;

    [Stored("states")] byte[]? binaryData;               // the builder makes it out of lists of values
    [Stored] string? serializedData;                    // the same in older templates, as Base64
    [Stored] EngineObject?[] references = [];

    readonly List<ISwitcherProcessor> processors = [];
    int _currentIndex = int.MinValue, changesInside;
    bool isProcessorsInitialized, isRestless;
    LanguageListener? language;

    /// <summary>The text of a key in the present language.</summary>
    public static Func<long, string?>? Translate { get; set; }

    /// <summary>Its rectangle; none on an object that has another transform.</summary>
    public UIRect? RectTransform => Transform as UIRect;

    /// <summary><see cref="Graphic"/>, or the one on its object.</summary>
    public Graphic? Graphic_1 => Own(ref Graphic);

    /// <summary><see cref="TMPText"/>, or the one on its object.</summary>
    public Label? TMP_Text_1 => Own(ref TMPText);

    /// <summary>The text whose words change: the given one, or else the <see cref="Graphic"/> if it is one.</summary>
    internal Label? Words => TMPText.Alive() ? TMPText : GraphicAsText ?? TMP_Text_1;

    /// <summary>The text whose colour tags change: the <see cref="Graphic"/> if it is one.</summary>
    internal Label? Tagged => GraphicAsText ?? TMP_Text_1;

    Label? GraphicAsText => Graphic is Label text && text.Alive() ? text : null;

    /// <summary>Puts the element into a state. Inside of another change the last wish counts.</summary>
    public void GraphicSwitch(int index) {
        InitializeProcessors();
        if (isRestless) return;
        if (isRestless = changesInside == MostChangesInside) {
            Log.Error($"[UIGraphicSwitch] {Transform.Path}: its states ask for each other without end, so it stays in {_currentIndex}", this);
            return;
        }
        _currentIndex = index;
        changesInside++;
        for (int i = 0; i < processors.Count && _currentIndex == index; i++) processors[i].Switch(index, this);
        if (--changesInside == 0) isRestless = false;
    }

    /// <summary>How many states it has.</summary>
    public int GetMaxState() {
        InitializeProcessors();
        int most = 0;
        foreach (var processor in processors) most = Math.Max(most, processor.GetMaxStateCount());
        return most;
    }

    /// <summary>Lets pointer events switch it, or not, if it has a <see cref="UIGraphicSwitchEvent"/>.</summary>
    public void EnableEventCtrl(bool isAllowedEventCtrl) {
        if (SceneObject.Get<UIGraphicSwitchEvent>() is { } byEvent) byEvent.Enabled = isAllowedEventCtrl;
    }

    /// <summary>Gives the layout element the sizes of a record; those that it doesn't set are left to the content.</summary>
    public void LayoutElementCopyFromUILayout(UILayoutElement from) {
        if (Own(ref LayoutElement) is not { } to) return;
        float Size(LayoutOptions option, float size) => (from.UILayoutOptions & option) != 0 ? size : -1;
        to.IgnoreLayout = from.IgnoreLayout;
        to.PreferredSize = new(Size(LayoutOptions.PreferredWidth, from.PreferredWidth), Size(LayoutOptions.PreferredHeight, from.PreferredHeight));
        to.MinSize = new(Size(LayoutOptions.MinWidth, from.MinWidth), Size(LayoutOptions.MinHeight, from.MinHeight));
        to.FlexibleSize = new(Size(LayoutOptions.FlexibleWidth, from.FlexibleWidth), Size(LayoutOptions.FlexibleHeight, from.FlexibleHeight));
    }

    /// <summary>Reads the stored states, once. Their bytes stay, since a copy of the element reads them again.</summary>
    public void InitializeProcessors() {
        if (isProcessorsInitialized) return;
        isProcessorsInitialized = true;
        try {
            if (binaryData is not { Length: > 0 } && !string.IsNullOrEmpty(serializedData)) binaryData = Convert.FromBase64String(serializedData);
        } catch (FormatException e) { Log.Error($"[UIGraphicSwitch] Base64解码失败: {e.Message} ({Transform.Path})", this); }
        if (binaryData is { Length: > 0 }) Read(binaryData);
    }

    /// <summary>The given component, or else the one on its object.</summary>
    internal T? Own<T>(ref T? component) where T : Component => component.Alive() ? component : component = SceneObject.Get<T>();

    void IRenewed.Renew() {
        _currentIndex = int.MinValue;
        foreach (var processor in processors) processor.Forget();
    }

    protected override void OnCreated() {
        InitializeProcessors();
        if (!processors.Exists(static p => p is LocalizationSwitcherProcessor)) return;
        language = new(() => TranslateAgain());
        // It may have got its state long ago.
        if (processors.Exists(static p => p is LocalizationSwitcherProcessor { IsInOtherLanguage: true })) TranslateAgain();
    }

    protected override void OnDestroyed() => language?.End();

    void Read(byte[] data) {
        try {
            foreach (var entry in MemoryPackSerializer.Deserialize<GraphicSwitchContainer>(data)!.switches!) {
                var processor = ProcessorFactory.Create(entry!.type);
                processor?.Deserialize(entry.jsonData, references, entry.referenceIndices);
                if (processor != null) processors.Add(processor);
                if (!IsWhole(processor, entry))
                    Log.Warning($"[UIGraphicSwitch] {Transform.Path}: states of \"{entry.type}\" are missing or name what isn't there", this);
            }
        } catch (Exception e) {
            processors.Clear();
            Log.Error($"初始化UIGraphicSwitch失败: {Transform.Path}: {e.Message}\n{e.StackTrace}", this);
        }
    }

    static bool IsWhole(ISwitcherProcessor? processor, SwitchData entry) {
        if (processor == null || processor.GetMaxStateCount() == 0 && !string.IsNullOrEmpty(entry.jsonData)) return false;
        var (found, wanted) = (processor.GetReferences(), entry.referenceIndices);
        for (int i = 0; i < found?.Length; i++) if (wanted![i] >= 0 && found[i] == null) return false;
        return true;
    }

    /// <summary>Writes the words of its state once more. False: it has no state yet.</summary>
    internal bool TranslateAgain() {
        if (_currentIndex == int.MinValue) return false;
        foreach (var processor in processors) (processor as LocalizationSwitcherProcessor)?.Apply(_currentIndex, this);
        foreach (var processor in processors) {
            if (processor is not TMPRichColorChangeSwitcherProcessor) continue;
            processor.Forget();                         // the words are new
            processor.Switch(_currentIndex, this);
        }
        return true;
    }
}
