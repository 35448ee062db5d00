// Mirrors the finished picture at a level plane: each of its points is sent to where it is mirrored. Of several that come to one place
// the look from there meets the nearest first, and that one stays.
#kernel RenderReflectHash 8 8
#kernel RenderReflectMapping 8 8
#kernel RenderReflectionTexture 8 8
#kernel FillHoles 8 8

uniform vec4 _ColorTextureSize;                         // of the mirrored picture, and 1 / it
uniform vec4 _ReflectionPlane;
uniform float _FadeOutToEdge;
uniform mat4 _VPMatrix;
uniform sampler2D _CameraColorTexture = black;
uniform sampler2D _CameraDepthTexture = black;
uniform sampler2D _ReflectMappingTexture = black;
uniform sampler2D _ReflectionTexture = black;
layout(rgba16f) writeonly uniform image2D _RWReflectMappingTexture;
layout(rgba16f) writeonly uniform image2D _RWReflectionTexture;
buffer _RWReflectDistanceBuffer { uint nearest[]; };    // for each place how far the nearest is, and where it comes from: 12, 10 and 10 bits

const int across = 1024;
const uint nobody = 0xFFFFFFFFu;

ivec2 here() { return ivec2(gl_GlobalInvocationID.xy); }

void RenderReflectHash() {
    vec2 at = (vec2(here()) + 0.5) * _ColorTextureSize.zw;
    vec3 place = placeOf(at, textureLod(_CameraDepthTexture, at, 0).r);
    float above = dot(_ReflectionPlane.xyz, place) + _ReflectionPlane.w;
    if (above < 0.01) return;
    vec4 seen = _VPMatrix * vec4(place - 2 * above * _ReflectionPlane.xyz, 1);
    if (seen.w <= 0 || any(greaterThanEqual(abs(seen.xy), vec2(seen.w)))) return;
    ivec2 to = ivec2((seen.xy / seen.w * 0.5 + 0.5) * _ColorTextureSize.xy);
    uint far = uint(clamp((log2(seen.w) + 4) * 227, 0, 4090)), from = uint(here().y) << 10 | uint(here().x);
    atomicMin(nearest[to.y * across + to.x], far << 20 | from);
    // Its neighbours too, if nobody better comes: else what lies behind is seen through the gaps.
    if (to.x + 1 < int(_ColorTextureSize.x)) atomicMin(nearest[to.y * across + to.x + 1], far + 4u << 20 | from);
    for (int y = 1; y <= 7 && to.y + y < int(_ColorTextureSize.y); y++) atomicMin(nearest[(to.y + y) * across + to.x], far + 2u * uint(y) << 20 | from);
}

// Where each place looks, and how much of that counts: towards the sides of the picture nobody knows what would come next.
void RenderReflectMapping() {
    int place = here().y * across + here().x;
    uint from = nearest[place];
    nearest[place] = nobody;
    vec4 looks = vec4(0);
    if (from != nobody) {
        vec2 at = (vec2(from & 1023u, from >> 10 & 1023u) + 0.5) * _ColorTextureSize.zw;
        vec2 inside = vec2(min(at.x, 1 - at.x) * 2, 1 - at.y) / max(_FadeOutToEdge, 1e-3);
        looks = vec4(at, smoothstep(0, 1, inside.x) * smoothstep(0, 1, inside.y), 1);
    }
    imageStore(_RWReflectMappingTexture, here(), looks);
}

void RenderReflectionTexture() {
    vec4 looks = texelFetch(_ReflectMappingTexture, here(), 0);
    imageStore(_RWReflectionTexture, here(), looks.w > 0 ? vec4(textureLod(_CameraColorTexture, looks.xy, 0).rgb, looks.z) : vec4(0));
}

// Places that nobody was sent to lie between two that somebody was: a surface seen so flat that its lines have moved apart. They blend those.
// What has neighbours on one side only is not in the picture, and fades.
void FillHoles() {
    const int reach = 12;
    vec4 seen = texelFetch(_ReflectionTexture, here(), 0);
    if (seen.a <= 0) {
        vec4 above = vec4(0), below = vec4(0);
        int up = 1, down = 1, last = int(_ColorTextureSize.y) - 1;
        for (; up <= reach && above.a <= 0; up++) above = texelFetch(_ReflectionTexture, ivec2(here().x, min(here().y + up, last)), 0);
        for (; down <= reach && below.a <= 0; down++) below = texelFetch(_ReflectionTexture, ivec2(here().x, max(here().y - down, 0)), 0);
        if (above.a > 0 && below.a > 0) seen = mix(above, below, float(up - 1) / float(up + down - 2));
        else if (above.a > 0 || below.a > 0) seen = (above.a > 0 ? above : below) * vec4(1, 1, 1, max(0, 1 - float(above.a > 0 ? up - 1 : down - 1) / 4));
    }
    imageStore(_RWReflectionTexture, here(), seen);
}
