/*
 * Holds what one flat thing has to send to its drawer: a matrix, its pictures and four vectors,
 * with flags for what has changed. Setters compare, store and raise a flag; the late ticks of
 * RD_Utils send the flagged values and then call AfterDraw. Records of kind 0 report themselves
 * through Note, while items are looked at in each tick. Records are pooled, so Release has to
 * bring back the starting values.
 */
using System.Numerics;
using Engine.Graphics;
using Engine.Maths;
using Vexmoor;

namespace Client.Stage;

/// <summary>One flat thing among many that are drawn at once, with what has changed since they were sent.</summary>
public sealed class RenderInstanceData {
    static readonly Vector4 noData2 = new(0, 0, 0, 999), noData4 = new(-999, -999, -999, 0);

    /// <summary>0 a character, 1 an item; -1 once given back.</summary>
    public int m_iWhereCreate;
    /// <summary>
    /// 0 means no number yet: GetInstanceId counts from 1, and TickRender passes over a record with
    /// 0.
    /// </summary>
    public int m_iInstanceId;

    public bool m_bTransformDirty, m_bTextureAtlasDirty, m_bDataArray1Dirty, m_bDataArray2Dirty, m_bDataArray3Dirty, m_bDataArray4Dirty, m_bSpriteAtlasDirty;
    public Matrix4 m_kLocalToWorld;
    public int m_iPartTypeIndex = -1;
    public string? m_kTexturePath;
    public Texture? m_kTexture_Atlas, m_kTexture_Ani;
    /// <summary>Items: colour; width, height and depth; place of the sprite in its picture.</summary>
    public Vector4 m_kDataArray1, m_kDataArray2 = noData2, m_kDataArray3, m_kDataArray4 = noData4;
    public Sprite? m_kSprite;
    /// <summary>
    /// TickDropItem asks the manager until this turns true; it then stays so until Release.
    /// </summary>
    public bool m_bShowSuccess;

    /// <summary>
    /// isPlaced tells a matrix that was set from the default one; isNoted means the record stands
    /// in the list of changes in RD_Utils.
    /// </summary>
    bool isPlaced, isNoted;

    /// <summary>Only a move counts; a turn alone isn't sent.</summary>
    public void SetTransformMatrix(Matrix4 matrix) {
        // Without isPlaced, a first matrix at the origin would equal the default position and
        // never be sent.
        if (isPlaced && matrix.C3.AsVector3() == m_kLocalToWorld.C3.AsVector3()) return;
        (m_kLocalToWorld, m_bTransformDirty, isPlaced) = (matrix, true, true);
        Note();
    }

    /// <summary>Also when it only turns.</summary>
    public void PlaceAt(in Matrix4 matrix) {
        if (isPlaced && matrix == m_kLocalToWorld) return;
        (m_kLocalToWorld, m_bTransformDirty, isPlaced) = (matrix, true, true);
        Note();
    }

    /// <summary>
    /// Read by TickRender for flat people. The sprite flag is left out, as TickDropItem tests that
    /// one by itself.
    /// </summary>
    internal bool IsDirty => m_bTransformDirty || m_bTextureAtlasDirty || m_bDataArray1Dirty || m_bDataArray2Dirty || m_bDataArray3Dirty || m_bDataArray4Dirty;

    public void SetSpriteData(int partType, Sprite sprite) {
        // The same sprite ends it here, so a new partType alone changes nothing.
        if (sprite == m_kSprite || sprite.Texture is not { } atlas) return;
        (m_iPartTypeIndex, m_kSprite, m_bSpriteAtlasDirty) = (partType, sprite, true);
        var area = sprite.Area;
        // Pixels become fractions of the atlas: X 128 to 192 and Y 64 to 128 in a 512 by 256 atlas
        // give (0.25, 0.25, 0.375, 0.5).
        Set(ref m_kDataArray3, ref m_bDataArray3Dirty, new(area.X / atlas.Width, area.Y / atlas.Height, area.XMax / atlas.Width, area.YMax / atlas.Height));
    }

    public void SetColorExtraData(Colour colour) => Set(ref m_kDataArray1, ref m_bDataArray1Dirty, new(colour.R, colour.G, colour.B, colour.A));

    /// <summary>
    /// W is carried over, so a fresh item keeps the 999 of noData2.
    /// </summary>
    public void SetScaleExtraData(float x, float y, float z) => Set(ref m_kDataArray2, ref m_bDataArray2Dirty, new(x, y, z, m_kDataArray2.W));

    /// <summary>Once for each part.</summary>
    public void SetTextureData(int partType, string path, Texture? facade, Texture? animation) {
        // The index leaves -1 with the first call, and only Release brings it back; later calls
        // are ignored until then.
        if (m_iPartTypeIndex != -1) return;
        (m_iPartTypeIndex, m_kTexturePath, m_kTexture_Atlas, m_kTexture_Ani, m_bTextureAtlasDirty) = (partType, path, facade, animation, true);
        Note();
    }

    public void SetTextureExtraData(int partType, string path, Texture? facade) => SetTextureData(partType, path, facade, null);

    /// <summary>
    /// X is carried over from the stored vector; only Y, Z and W are replaced.
    /// </summary>
    public void SetArrayData1(float frameRate, float clipType, float toward) =>
        Set(ref m_kDataArray1, ref m_bDataArray1Dirty, new(m_kDataArray1.X, frameRate, clipType, toward));
    public void SetArrayData2(float frameStart, float frameCount, float frameMaximum, float parentAnchor) =>
        Set(ref m_kDataArray2, ref m_bDataArray2Dirty, new(frameStart, frameCount, frameMaximum, parentAnchor));
    public void SetArrayData3(Colour colour) => Set(ref m_kDataArray3, ref m_bDataArray3Dirty, new(colour.R, colour.G, colour.B, colour.A));
    public void SetArrayData4(float scaleX, float scaleY, float outline) =>
        Set(ref m_kDataArray4, ref m_bDataArray4Dirty, new(scaleX, scaleY, outline, m_kDataArray4.W));

    /// <summary>All has been sent.</summary>
    public void AfterDraw() =>
        m_bTransformDirty = m_bTextureAtlasDirty = m_bSpriteAtlasDirty =
            m_bDataArray1Dirty = m_bDataArray2Dirty = m_bDataArray3Dirty = m_bDataArray4Dirty = false;

    public void Release() {
        // Flags go down with the values, so the next user starts with nothing to send. isNoted is
        // left alone: the record may still stand in the list of changes, and clearing it here
        // could enter it twice.
        AfterDraw();
        (m_iWhereCreate, m_iInstanceId, m_iPartTypeIndex, m_bShowSuccess, isPlaced, m_kLocalToWorld) = (-1, 0, -1, false, false, default);
        (m_kTexturePath, m_kTexture_Atlas, m_kTexture_Ani, m_kSprite) = (null, null, null, null);
        (m_kDataArray1, m_kDataArray2, m_kDataArray3, m_kDataArray4) = (default, noData2, default, noData4);
    }

    public void DebugLog() => GS_Debug.LogError((object)(
        $">>>>>>>>>>Texture:{m_iPartTypeIndex},{m_kTexturePath},{m_kTexture_Atlas?.Name},{m_kTexture_Ani?.Name}"
        + $",  ArrarData1:{m_kDataArray1}  ArrarData2:{m_kDataArray2}  ArrarData3:{m_kDataArray3}"
        + $"  TD:{m_kTexture_Atlas?.Width},{m_kTexture_Atlas?.Height},{m_kTexture_Atlas?.Format}"));

    void Set(ref Vector4 stored, ref bool dirty, Vector4 value) {
        // Items are given their colour and scale anew in each late frame; this test keeps equal
        // values from being sent again.
        if (stored == value) return;
        (stored, dirty) = (value, true);
        Note();
    }

    // There are thousands of flat people: only those are looked at who have changed.
    void Note() {
        // Kind 1 is polled and -1 lies in the pool, so only kind 0 is listed, and once until
        // ForgetNote.
        if (isNoted || m_iWhereCreate != 0) return;
        isNoted = true;
        RD_Utils.NoteChange(this);
    }

    /// <summary>All that is known of one of the flat people.</summary>
    internal void SendAgain() {
        (m_bTransformDirty, m_bTextureAtlasDirty) = (isPlaced, m_kTexturePath != null);
        // Each vector is sent together with its part index, so without one there is nothing to
        // send yet.
        m_bDataArray1Dirty = m_bDataArray2Dirty = m_bDataArray3Dirty = m_bDataArray4Dirty = m_iPartTypeIndex >= 0;
        Note();
    }

    /// <summary>What changes from now on is to be sent the next time.</summary>
    internal void ForgetNote() => isNoted = false;
}
