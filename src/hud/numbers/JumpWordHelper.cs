/*
 * Keeps the combat words as parts, a picture or a text each, in arrays that share one index; the
 * first m_iCellDataNum entries are alive, without gaps. AddDrawData fills entries, or refills
 * those of a word with the same Uid. OnDraw ages the parts on the main thread, takes out the
 * finished ones and starts a chain of jobs that sorts, places and draws the rest. The jobs hold
 * raw pointers into the native lists, so whatever changes or resizes these calls WaitForJob first.
 * Indexes aren't lasting handles: a removal moves the last part into the gap.
 */
using System.Globalization;
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Jobs;
using Engine.Native;
using Engine.Scenes;
using Engine.UI;

namespace Client.Hud;

/// <summary>All combat words on their way. The main thread ages them; jobs move, sort and draw them.</summary>
public sealed unsafe class JumpWordHelper : HUDBaseHelper {
    const int FirstRoom = 256, FirstQuads = 4096, Batch = 128;

    // For each part of a word.
    NativeList<DrawData> m_kDrawDatas;
    /// <summary>
    /// For each part, the index of the other part of its word, or -1, and the pointer to its motion
    /// state, which CalculateState sets anew each frame.
    /// </summary>
    NativeList<WordLink> links;
    /// <summary>
    /// The quads of part i begin at i * DrawData.PoolSize, so part 3 begins at 96.
    /// </summary>
    NativeList<Vector4> m_kSharedVectorPool;
    /// <summary>
    /// Managed references can't lie in a native list. Init gives this array its full length at
    /// once, so SetRoom leaves it alone.
    /// </summary>
    Transform?[] m_kTargets = [];

    NativeList<int> m_kDrawOrders;
    /// <summary>
    /// A single number that the placing job gets a pointer to and _applyMeshNative reads back.
    /// </summary>
    NativeArray<int> m_kPrimOffsetRef;
    /// <summary>
    /// Holds a raw pointer to the draw data, which SetRoom must renew whenever that list may have
    /// moved.
    /// </summary>
    CellIndexComparer m_kComparer;
    readonly List<int> m_kRmIndexs = new(FirstRoom);
    /// <summary>
    /// Leads from a Uid to one part of its word, picture or text; the link leads to the other one.
    /// </summary>
    readonly Dictionary<long, int> m_kUids = new(FirstRoom);
    /// <summary>
    /// Living parts by priority; a word with picture and text counts twice. MakeRoom relies on
    /// exact counts to end its search.
    /// </summary>
    readonly int[] countOf = new int[(int)EPriorityType.ENum];
    int m_iIdCounter, lookFrom;

    /// <summary>With room for so many pictures and texts.</summary>
    public void Init(MMeshGraphic meshGraphic, int maxSize, Camera worldCam, Camera? uiCam, UIRect hudRootTransform) {
        m_iMaxLen = Math.Max(maxSize, FirstRoom);
        _init(meshGraphic, FirstQuads, worldCam, uiCam, hudRootTransform);
        m_kTargets = new Transform?[m_iMaxLen];
        m_kDrawDatas = new(FirstRoom);
        links = new(FirstRoom);
        m_kDrawOrders = new(FirstRoom);
        m_kSharedVectorPool = new(FirstRoom * DrawData.PoolSize);
        m_kPrimOffsetRef = new(1);
        SetRoom(FirstRoom);
    }

    public override void UnInit() {
        base.UnInit();
        m_kDrawDatas.Dispose();
        links.Dispose();
        m_kDrawOrders.Dispose();
        m_kSharedVectorPool.Dispose();
        m_kPrimOffsetRef.Dispose();
        m_kTargets = [];
    }

    /// <summary>How many pictures and texts are on their way.</summary>
    public int Count => m_iCellDataNum;

    /// <summary>
    /// The count of m_kDrawDatas is the room, not the number of living parts. Room at least
    /// doubles, up to m_iMaxLen: with 256, a need of 257 gives 512. At the limit nothing grows, and
    /// MakeRoom has to free entries instead.
    /// </summary>
    public void EnsureCapacity(int requiredCount) {
        int room = m_kDrawDatas.Count;
        if (room >= requiredCount || room == m_iMaxLen) return;
        WaitForJob();
        SetRoom(Math.Min(Math.Max(requiredCount, 2 * room), m_iMaxLen));
    }

    // ---- a new word ----

    /// <summary>Sends a word on its way; false when its style is unknown, or when there are too many that matter as much.</summary>
    public bool AddDrawData(DataAssembly dataAssembly, AddDrawData inDrawData) {
        if (dataAssembly.GetDataByType(inDrawData.styleId) is not { } style) return false;
        bool hasPicture = style.sprite.sprite.Alive(), hasText = !string.IsNullOrEmpty(inDrawData.contentStr) && style.letter.fontCell.Alive();
        WaitForJob();
        var (picture, text) = (-1, -1);
        if (inDrawData.Uid > 0 && m_kUids.TryGetValue(inDrawData.Uid, out int known)) {
            (picture, text) = m_kDrawDatas[known].bIsLetter ? (links[known].Other, known) : (known, links[known].Other);
            // Entries are refilled only when the new word has the same parts as the old one. If a
            // picture alone becomes a picture with text, the old word goes and new entries are
            // taken.
            if (picture >= 0 != hasPicture || text >= 0 != hasText) {
                RemoveWord(known);
                (picture, text) = (-1, -1);
            }
        }
        if (picture < 0 && text < 0) {
            int parts = (hasPicture ? 1 : 0) + (hasText ? 1 : 0);
            if (parts == 0) return true;
            EnsureCapacity(m_iCellDataNum + parts);
            if (!MakeRoom(parts, style.ePriority)) return false;
            if (hasPicture) picture = Take();
            if (hasText) text = Take();
            if (hasPicture && hasText) (links[picture].Other, links[text].Other) = (text, picture);
            if (inDrawData.Uid > 0) m_kUids[inDrawData.Uid] = hasPicture ? picture : text;
        } else {
            // Init overwrites the old priority and InitDrawDataHelper counts the new one, so the
            // old one has to be taken off the counts here.
            if (picture >= 0) countOf[(int)m_kDrawDatas[picture].eWordPriority]--;
            if (text >= 0) countOf[(int)m_kDrawDatas[text].eWordPriority]--;
        }
        if (hasPicture) FillPicture(picture, style, inDrawData);
        if (hasText) FillText(text, style, inDrawData);
        return true;
    }

    int Take() {
        // The entry may still hold the link of a part that was removed. The caller has made sure
        // of the room.
        links[m_iCellDataNum].Other = -1;
        return m_iCellDataNum++;
    }

    void FillPicture(int index, DataCell style, AddDrawData request) {
        InitDrawDataHelper(request, style.sprite.motionPath, style.ePriority, index, false);
        var (sprite, size) = (style.sprite.sprite!, style.sprite.sprite!.Area.Size);
        // Centred on the anchor: 40 by 20 reaches from (-20, -10) to (20, 10).
        m_kDrawDatas[index].AddUV(m_kSharedVectorPool.Pointer, index, sprite.InnerUV, -size.X / 2, -size.Y / 2, size.X, size.Y, 1);
    }

    void FillText(int index, DataCell style, AddDrawData request) {
        var (cell, path, text) = (style.letter, style.letter.motionPath, request.contentStr!);
        InitDrawDataHelper(request, path, style.ePriority, index, true);
        // Degrees become the rise for each unit of width: 30 degrees give 0.5, so a letter at
        // cursor 60 has 30 added to its y.
        float slant = MathF.Sin(path.rotationAngle * 0.017453292f), cursor = 0;
        // Left icons, letters and right icons share one cursor, so the order of these loops is
        // their order in the line. They also share the 16 quads of the part.
        foreach (var icon in cell.iconList ?? []) if (icon.iconPosition == IconPosition.Left) _addIconData(index, icon, slant, ref cursor);
        for (int i = 0; i < Math.Min(text.Length, DrawData.MostQuads); i++) {
            // A character without a sprite takes neither a quad nor any width.
            if (cell.fontCell!.GetSpriteByChar(text[i]) is not { } sprite) continue;
            if (i > 0) cursor += path.letterInterval;
            AddSprite(index, sprite, 0, slant, default, 1, ref cursor);
        }
        foreach (var icon in cell.iconList ?? []) if (icon.iconPosition == IconPosition.Right) _addIconData(index, icon, slant, ref cursor);
        m_kDrawDatas[index].Move(-cursor / 2, slant * cursor / 2, m_kSharedVectorPool.Pointer, index);
    }

    void _addIconData(int allocCellDataIndex, DataCell.LetterIcon letterIcon, float offsetWeightY, ref float drawWidth) {
        if (!letterIcon.sprite.Alive()) return;
        // The x offset goes in twice: it shifts the icon, and it widens the step so that what
        // follows shifts as well.
        AddSprite(allocCellDataIndex, letterIcon.sprite, letterIcon.iconOffset.X, offsetWeightY, letterIcon.iconOffset, letterIcon.iconScale, ref drawWidth);
    }

    // Its left and right border lie under its neighbours.
    void AddSprite(int index, Sprite sprite, float more, float slant, Vector2 offset, float scale, ref float cursor) {
        var (size, border) = (sprite.Area.Size, sprite.Border);
        m_kDrawDatas[index].AddUV(m_kSharedVectorPool.Pointer, index, sprite.InnerUV,
            offset.X + cursor - border.X, slant * cursor + offset.Y - size.Y / 2,
            size.X, size.Y, scale);
        // With a width of 40 and borders of 5, a quad covers -5 to 35 and the cursor moves 30. The
        // next such quad begins at 25, an overlap of 10.
        cursor += size.X + more - border.X - border.Z;
    }

    void InitDrawDataHelper(AddDrawData inDrawData, MotionPath motionPath, EPriorityType ePriority, int index, bool isLetter) {
        // Init replaces the whole entry, its quad count included, so quads are added only after
        // this. Refilled entries get a new time order too.
        m_kDrawDatas[index].Init(isLetter, inDrawData, motionPath, ePriority, m_iIdCounter++);
        m_kTargets[index] = inDrawData.entity;
        countOf[(int)ePriority]++;
    }

    // ---- words that go ----

    // Those that matter least make room for what matters more.
    bool MakeRoom(int parts, EPriorityType priority) {
        // Looks for the lowest priority below the new one that still has living parts; without one
        // the new word is refused. A Low word thus never pushes out another, while a High one
        // takes Low words first, then Middle ones. The search goes on from where the last one
        // ended and wraps around.
        while (m_iCellDataNum + parts > m_iMaxLen) {
            var least = EPriorityType.Low;
            while (least < priority && countOf[(int)least] == 0) least++;
            if (least == priority) return false;
            while (m_kDrawDatas[lookFrom %= m_iCellDataNum].eWordPriority != least) lookFrom++;
            RemoveWord(lookFrom);
        }
        return true;
    }

    void RemoveWord(int index) {
        int other = links[index].Other;
        // The higher index goes first, since Remove moves the last part. With parts 3 and 9 of
        // ten, removing 3 first would move 9 into its place and leave the index 9 stale.
        Remove(Math.Max(index, other));
        if (other >= 0) Remove(Math.Min(index, other));
    }

    // The last one takes its place.
    void Remove(int index) {
        // This refers to the entry itself, so after Copy it shows the part that moved in. The
        // link, count and Uid of the leaving part must therefore be dealt with before that.
        ref var data = ref m_kDrawDatas[index];
        countOf[(int)data.eWordPriority]--;
        int other = links[index].Other, last = --m_iCellDataNum;
        if (other >= 0) links[other].Other = -1;
        // The Uid stays known as long as one part of the word lives.
        if (data.iUid > 0) if (other >= 0) m_kUids[data.iUid] = other; else m_kUids.Remove(data.iUid);
        if (index != last) {
            data.Copy(m_kDrawDatas[last], m_kSharedVectorPool.Pointer, index, last);
            (links[index], m_kTargets[index]) = (links[last], m_kTargets[last]);
            if (links[index].Other >= 0) links[links[index].Other].Other = index;
            // The Uid may lead to the partner of the moved part instead; then it's still right.
            if (data.iUid > 0 && m_kUids[data.iUid] == last) m_kUids[data.iUid] = index;
        }
        m_kTargets[last] = null;
    }

    // ---- each frame ----

    /// <summary>Ages all words and begins to draw them; <see cref="HUDBaseHelper.FinishDraw"/> shows them.</summary>
    public void OnDraw(float accuDeltaTime) {
        WaitForJob();
        m_bStartJob = false;
        PreDraw(accuDeltaTime);
        if (m_iCellDataNum < 1 || WorldCamera is not { } eye) return;
        m_iCountOfJob = m_iCellDataNum;
        // This may move the list, so its pointers are taken only afterwards.
        m_kDrawOrders.SetCount(m_iCountOfJob);
        for (int i = 0; i < m_iCountOfJob; i++) m_kDrawOrders.Pointer[i] = i;
        var sorted = Job.Sort(m_kDrawOrders.Array, m_kComparer);
        var prims = new CalcPrimOffsetJob {
            kDrawDatas = m_kDrawDatas.Pointer, kDrawOrders = m_kDrawOrders.Pointer,
            iLength = m_iCountOfJob, kPrimOffsetRef = m_kPrimOffsetRef.Pointer
        };
        // Each job waits for the one before: the order must be settled before places are given,
        // and the places before drawing.
        var placed = Job.Run(prims, m_iCountOfJob, sorted);
        m_kJobHandle = Job.Each(new DrawParallel {
            kMeshVertices = m_kMeshVertices.Array, kMeshUvs = m_kMeshUvs.Array, kMeshColors = m_kMeshColors.Array,
            kMainCameraVP = eye.Projection * eye.WorldToView, fNear = eye.Near, kHalfCanvasSize = m_kHUDRootTransform!.Size * 0.5f,
            kDrawDatas = m_kDrawDatas.Pointer, kSharedVectorPool = m_kSharedVectorPool.Pointer, kLinks = links.Pointer,
            fGlobalScale = ScaleNow(m_kHUDConfig?.JumpWordGlobalScale ?? 1), bEnableScaleRange = HUD_JumpWordMgr.EnableScaleRange
        }, m_iCountOfJob, Batch, placed);
        m_bStartJob = true;
    }

    /// <summary>Ages all words and takes out those that are over.</summary>
    void PreDraw(float accuDeltaTime) {
        m_iPrimOffset = 0;
        m_kRmIndexs.Clear();
        int quads = 0;
        for (int i = 0; i < m_iCellDataNum; i++)
            if (CalculateState(accuDeltaTime, i)) quads += m_kDrawDatas[i].iDrawCount; else m_kRmIndexs.Add(i);
        // Indexes were gathered in rising order. Going backwards, each removal moves only entries
        // at or above its own index, so those still to come stay valid. Only the part goes, as
        // picture and text may have different lifetimes.
        for (int i = m_kRmIndexs.Count - 1; i >= 0; i--) Remove(m_kRmIndexs[i]);
        // Four vertices for each quad: 100 quads ask for 400.
        EnsureMeshCapacity(Math.Min(4 * quads, MostVertices));
    }

    /// <summary>Ages one; false when it is over.</summary>
    bool CalculateState(float accuDeltaTime, int index) {
        ref var data = ref m_kDrawDatas.Pointer[index];
        data.fPassTime += accuDeltaTime;
        var path = HUD_JumpWordMgr.singleton.GetMotionPath(0, data.iStyleId, data.bIsLetter);
        // A part also ends when its style can no longer be found.
        if (path == null || data.fPassTime > path._lifeTime) return false;
        links.Pointer[index].State = path.State;
        if (!data.bIsFollow || m_kTargets[index] is not { } target) return true;
        // Once the target is gone or inactive, kTargetPos keeps its last value and the part plays
        // out there.
        if (target.Alive() && target.SceneObject.ActiveInTree) data.kTargetPos = target.Position;
        else m_kTargets[index] = null;                  // it may come back as somebody else
        return true;
    }

    protected override void _applyMeshNative() {
        m_iPrimOffset = m_kPrimOffsetRef[0];
        base._applyMeshNative();
    }

    void SetRoom(int count) {
        // These three must grow together, as one index serves them all; the comparer gets its
        // pointer after the growth.
        m_kDrawDatas.SetCount(count);
        links.SetCount(count);
        m_kSharedVectorPool.SetCount(count * DrawData.PoolSize);
        m_kComparer.drawDatas = m_kDrawDatas.Pointer;
    }

    public override string ToString() {
        // Counts reserved capacity, not what is in use; links and m_kTargets are left out.
        float[] kilobytes = [
            m_kMeshVertices.Capacity * 12, m_kMeshUvs.Capacity * 12, m_kMeshColors.Capacity * 16,
            m_kDrawDatas.Capacity * 128, m_kDrawOrders.Capacity * 4, m_kSharedVectorPool.Capacity * 16
        ];
        for (int i = 0; i < kilobytes.Length; i++) kilobytes[i] /= 1024;
        return string.Format(CultureInfo.InvariantCulture,
            "JumpWordCount={0}, \r\n        Vertices={1:F2}KB, \r\n        UVs={2:F2}KB, \r\n        Colors={3:F2}KB, \r\n"
                + "        DrawData={4:F2}KB, \r\n        DrawOrders={5:F2}KB, \r\n        VectorPool={6:F2}KB, \r\n        Total={7:F2}KB",
            m_iCellDataNum, kilobytes[0], kilobytes[1], kilobytes[2], kilobytes[3], kilobytes[4], kilobytes[5], kilobytes.Sum());
    }
}
