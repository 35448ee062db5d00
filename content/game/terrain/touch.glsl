// Where the vertices of a region of ground lie that can be touched.
#kernel CSMain 8 8

uniform sampler2D HeightMap = black;
uniform int PixelRectX;
uniform int PixelRectY;
uniform int PixelRectWidth;
uniform int PixelRectHeight;
uniform int HeightMapWidth = 1;
uniform int HeightMapHeight = 1;
uniform int VertexSpacing = 1;
uniform int GridWidth;
uniform int GridHeight;
uniform vec4 PositionOffset;
uniform vec4 Scale;

buffer Vertices { float vertices[]; };      // three for each

void CSMain() {
    ivec2 at = ivec2(gl_GlobalInvocationID.xy);
    if (at.x >= GridWidth || at.y >= GridHeight) return;
    ivec2 pixel = clamp(ivec2(PixelRectX, PixelRectY) + min(at, ivec2(PixelRectWidth, PixelRectHeight)) * VertexSpacing, ivec2(0), ivec2(HeightMapWidth, HeightMapHeight) - 1);
    int to = (at.y * GridWidth + at.x) * 3;
    vertices[to] = Scale.x * float(at.x);
    vertices[to + 1] = Scale.y * texelFetch(HeightMap, pixel, 0).r;
    vertices[to + 2] = Scale.z * float(at.y);
}
