// What a lamp throws through a pane: the pane once more, laid down where its light meets level ground.
#shader Showcase/Glass light
#queue 2900
#cull off
#depth less-equal off
#blend source-alpha one
uniform colour _Color = vec4(1);
uniform vec4 _Lamp = vec4(0, 3, 0, 0);                  // where; last: how high the ground lies
varying vec3 place;
varying vec2 uv;
#pass Forward
#vertex
void main() {
    vec3 from = toWorld(vertexPosition);
    place = _Lamp.xyz + (from - _Lamp.xyz) * (_Lamp.y - _Lamp.w) / max(_Lamp.y - from.y, 0.1);
    uv = vertexUv0.xy;
    gl_Position = toClip(place);
}
#fragment
void main() {
    vec2 inside = smoothstep(0, 0.06, min(uv, 1 - uv));
    pixel = vec4(_Color.rgb, inside.x * inside.y * min(8 / dot(place - _Lamp.xyz, place - _Lamp.xyz), 1));
}
