namespace Client.UI;

/// <summary>Where a finger is and where it was one frame before, in whole pixels.</summary>
public struct UITouchEventData(int nowX, int nowY, int lastX, int lastY) {
    public int m_LastPosX = lastX, m_LastPosY = lastY, m_NowPosX = nowX, m_NowPosY = nowY;
}
