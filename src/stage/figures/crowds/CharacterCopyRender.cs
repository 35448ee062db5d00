using System.Numerics;
using Engine.Maths;

namespace Client.Stage;

/// <summary>All parts of one of the flat people. Comes from <see cref="RD_Utils.GetCharacterCopyRender"/>.</summary>
public sealed class CharacterCopyRender {
    public readonly List<RenderInstanceData> m_kRenders = [];

    /// <summary>One more part of it.</summary>
    public RenderInstanceData AddRender() {
        var data = RD_Utils.CreateRenderInstanceData(0);
        m_kRenders.Add(data);
        return data;
    }

    /// <summary>Where all of it stands.</summary>
    public void Place(float x, float y, float z, float degrees, float size) {
        var place = Matrix4.Pose(new(x, y, z), Quaternion.Euler(0, degrees, 0), new(size));
        foreach (var data in m_kRenders) data.PlaceAt(place);
    }

    /// <summary>It is no longer drawn.</summary>
    public void Release() {
        foreach (var data in m_kRenders) RD_Utils.ReleaseRenderInstanceData(data);
        m_kRenders.Clear();
    }
}
