// A mirror on a wall or on the floor, whose picture a second camera takes. It may be worn, or of patterned glass.
#shader Bay/Mirror
uniform sampler2D _ReflectionRT = black;
uniform sampler2D _SharedReflectionRT = black;
uniform float _IsShared = 0;                            // 1: a floor that shares its camera with others
uniform colour _Color = vec4(0.12, 0.14, 0.18, 1);      // where it mirrors nothing
uniform float isReflection = 1;
uniform float isReflAlpha = 1;                          // it keeps some of its own colour
uniform float _ReflectionAlpha = 0.7;
uniform float _BokehToggle = 0;                         // what is mirrored is soft
uniform float _Bokeh = 1;
uniform float _ReflectionScale = 50;                    // how uneven it is: waves a metre, and how much they bend
uniform float _ReflectionDistort = 0.025;
uniform float _SwitchGlassMap = 0;                      // squares of glass, each a little askew
uniform float _GlassScale = 5;
uniform float _GlassDistort = 0.025;
varying vec3 place;
varying vec3 normal;
#pass Forward
#vertex
void main() {
    place = toWorld(vertexPosition);
    normal = toWorldDirection(vertexNormal);
    gl_Position = toClip(place);
}
#fragment
vec4 mirrored(vec2 at) { return _IsShared > 0 ? textureLod(_SharedReflectionRT, at, 0) : textureLod(_ReflectionRT, at, 0); }

void main() {
    vec3 n = normalize(normal), own = litAt(_Color.rgb, place, n, 0);
    // Along the surface, whether that is a wall or a floor.
    vec2 on = abs(n.y) > 0.7 ? place.xz : vec2(abs(n.x) > 0.7 ? place.z : place.x, place.y);
    vec2 at = gl_FragCoord.xy / camera.size + sin(on.yx * _ReflectionScale * 0.1 + sin(on * 1.7)) * _ReflectionDistort * 0.04;
    if (_SwitchGlassMap > 0) {
        vec2 pane = floor(on * _GlassScale), inside = fract(on * _GlassScale) - 0.5;
        at += (fract(sin(vec2(dot(pane, vec2(12.9, 78.2)), dot(pane, vec2(39.3, 11.1)))) * 437.5) - 0.5 + inside) * _GlassDistort;
    }
    vec4 seen = mirrored(at);
    if (_BokehToggle > 0) {
        vec2 reach = 0.0016 * _Bokeh * vec2(camera.size.y / camera.size.x, 1);
        for (int i = 0; i < 6; i++) seen += mirrored(at + vec2(cos(float(i) * 1.047), sin(float(i) * 1.047)) * reach);
        seen /= 7;
    }
    float share = isReflection > 0 ? clamp(seen.a, 0, 1) * (isReflAlpha > 0 ? _ReflectionAlpha : 1) : 0;
    pixel = vec4(fogged(mix(own, seen.rgb, share), place), 1);
}
#pass Shadow
