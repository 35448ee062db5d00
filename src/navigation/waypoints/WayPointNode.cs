/*
 * Holds one waypoint and turns it into a binary record and back. The record is a row of 4-byte
 * words: id, x, z, layer, the number of monsters and their pairs, the number of links and their
 * pairs. Read, Write, SizeOf and CalcSizeBytes all depend on this order and have to change
 * together. Waypoints arrive either through Serialize or from an editor through CopyFrom, and
 * Dispose gives their links to the pool.
 */
using System.Runtime.InteropServices;
using System.Text;
using Engine;
using SceneEditor.Data;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Navigation;

/// <summary>A waypoint: its cell, the monsters that belong to it, and where one gets from there.</summary>
public sealed unsafe partial class WayPointNode : IPool, IDisposable, IRenewed {
    /// <summary>
    /// The four values and the two counts, which are there even when both are 0.
    /// </summary>
    const int FieldCount = 6;

    static readonly StringBuilder text = new();

    public uint Id;
    public int PosX, PosZ, Layer;
    public Dictionary<int, int>? MonsterIdDict;
    /// <summary>None for a dead end.</summary>
    public List<WayPointLinkData>? LinkDataList;

    /// <summary>
    /// A missing list gives an empty span, so loops need no null check. The list must not grow or
    /// shrink while a span is in use.
    /// </summary>
    internal ReadOnlySpan<WayPointLinkData> Links => CollectionsMarshal.AsSpan(LinkDataList);

    public int CalcSizeBytes() => 4 * (FieldCount + 2 * (MonsterIdDict?.Count ?? 0) + 2 * (LinkDataList?.Count ?? 0));

    /// <summary>How long the record is that begins there; -1 when it doesn't end before the bytes do.</summary>
    internal static long SizeOf(ReadOnlySpan<int> words) {
        if (words.Length < FieldCount) return -1;
        // A negative count is taken as 0, just as the loops in Read don't run for it. With 2
        // monsters the number of links is word 9; 3 links then make 16 words, or 64 bytes.
        long monsters = Math.Max(0, words[4]), linksAt = 5 + 2 * monsters;
        if (linksAt >= words.Length) return -1;
        long size = FieldCount + 2 * (monsters + Math.Max(0, words[(int)linksAt]));
        return size <= words.Length ? size * 4 : -1;
    }

    /// <summary>Reads or writes its record, all of which must be there.</summary>
    public void Serialize(nint dataPtr, out int sizeBytes, bool isWrite) {
        int* word = (int*)dataPtr;
        if (isWrite) Write(word); else Read(word);
        // After reading, the length comes from the record itself, because a repeated monster is
        // dropped from the dictionary but still takes up its words. The span's length is only
        // nominal: the caller must have checked the record.
        sizeBytes = isWrite ? CalcSizeBytes() : (int)SizeOf(new(word, int.MaxValue));
    }

    /// <summary>
    /// Expects a node without monsters or links: with no monsters in the record the dictionary is
    /// left as it is, and links already there would not go back to the pool.
    /// </summary>
    void Read(int* word) {
        (Id, PosX, PosZ, Layer) = ((uint)word[0], word[1], word[2], word[3]);
        int monsters = word[4];
        word += 5;
        if (monsters > 0) MonsterIdDict = new(monsters);
        for (int i = 0; i < monsters; i++, word += 2)
            if (!MonsterIdDict!.TryAdd(word[0], word[1]))
                GS_Debug.LogError("MonsterId Conflict! monsterId:{0}, id:{1}, posX:{2}, posZ:{3}, layer:{4}", word[0], Id, PosX, PosZ, Layer);
        int links = *word++;
        LinkDataList = links > 0 ? new(links) : null;
        for (int i = 0; i < links; i++, word += 2) {
            var link = HObjectPool<WayPointLinkData>.Pop();
            (link.TargetId, link.Cost) = (word[0], word[1]);
            LinkDataList!.Add(link);
        }
    }

    /// <summary>
    /// Needs CalcSizeBytes of room at word. Costs are stored as whole numbers, so 2.7 becomes 2.
    /// </summary>
    void Write(int* word) {
        (word[0], word[1], word[2], word[3], word[4]) = ((int)Id, PosX, PosZ, Layer, MonsterIdDict?.Count ?? 0);
        word += 5;
        foreach (var (monster, value) in MonsterIdDict ?? []) (*word++, *word++) = (monster, value);
        *word++ = LinkDataList?.Count ?? 0;
        foreach (var link in Links) (*word++, *word++) = (link.TargetId, (int)link.Cost);
    }

    /// <summary>Takes over a waypoint of an editor, and adds the length of its record.</summary>
    public void CopyFrom(MonsterPoint monsterPoint, ref int sizeBytes) {
        (Id, PosX, PosZ, Layer) = (monsterPoint.MLId, (int)monsterPoint.MIPosX, (int)monsterPoint.MIPosZ, (int)monsterPoint.MILayer);
        MonsterIdDict = new(monsterPoint.MKMonsterIds.Count);
        // A repeated id is dropped silently, and the value of each pair is 0.
        foreach (long monster in monsterPoint.MKMonsterIds) MonsterIdDict.TryAdd((int)monster, 0);
        LinkDataList = [.. monsterPoint.MKLinks.Select(static l => new WayPointLinkData { TargetId = (int)l.MITarget, Cost = l.MFCost })];
        // Has to come last, as it counts what was filled in above, without the repeated ids.
        sizeBytes += CalcSizeBytes();
    }

    public partial void Renew();
    public void Revive() { }

    public void Dispose() {
        // Links go back while the list still holds them, those that CopyFrom made with new as
        // well.
        foreach (var link in Links) HObjectPool<WayPointLinkData>.Push(link);
        Renew();
    }

    /// <summary>
    /// Uses one static builder for all waypoints, so two threads must not call it at once.
    /// </summary>
    public override string ToString() {
        text.Clear().AppendLine($"wayPointNodeInfo: id:{Id}, pos:{PosX}, {PosZ}, layer:{Layer}").AppendLine("LinkDataList");
        foreach (var link in Links) text.AppendLine($"\t Cost:{link.Cost}, target:{link.TargetId}");
        text.AppendLine("MonsterIdDict:");
        foreach (var (monster, value) in MonsterIdDict ?? []) text.AppendLine($"\t id:{monster}, wayPointRef:{value}");
        return text.ToString();
    }
}
