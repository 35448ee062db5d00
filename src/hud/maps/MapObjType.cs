namespace Client.Hud;

/// <summary>What stands on maps, the lowest first: later ones cover earlier ones. A set of them is a number with a bit for each.</summary>
public enum MapObjType {
    None, NPC, CollectionGrass, CollectionMine, CollectionWood, TrsDoor, AOINPC, AOIMonster, Ally, AOIEnemy, Teammate,
    SiegeInstrument, SiegeInstrumentEnemy, SiegeMecha, SiegeMechaEnemy, AOIEliteMonster, AOIMINI, AOIMVP,
    Path, PathDest, GuidePath, GuidePathDest, TeamFlag, Top, Count
}
