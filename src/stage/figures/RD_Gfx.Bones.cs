namespace Client.Stage;

partial class RD_Gfx {
    /// <summary>Keeps a bone for later; the figure itself when it has no such bone.</summary>
    public void CacheRdVisibleTrans(RD_VisibleBase visibles, int boneIndex, int iRolePart = -1) =>
        m_cachedTrans = iRolePart == -1 ? visibles.GetBoneTrans(boneIndex) : visibles.GetPartBoneTrans(boneIndex, (RoleModelPartType)iRolePart);

    /// <summary>Keeps a bone for later; false when there is no such bone.</summary>
    public bool CacheRdVisibleTransReal(RD_VisibleBase visibles, int boneIndex, int iRolePart = -1) {
        m_cachedTrans = iRolePart == -1 ? visibles.GetRealBoneTrans(boneIndex) : visibles.GetRealPartBoneTrans(boneIndex, (RoleModelPartType)iRolePart);
        return m_cachedTrans != null;
    }
}
