// Soft round puffs that cover what is behind them.
#shader Bay/Smoke
#queue 3000
#cull off
#depth less-equal off
#blend source-alpha 1-source-alpha
uniform colour _Color = vec4(1);
varying vec2 uv;
varying vec3 place;
varying vec4 tint;
#pass Forward
#vertex
void main() {
    uv = vertexUv0.xy * 2 - 1;
    tint = vertexColour * _Color;
    place = toWorld(vertexPosition);
    gl_Position = toClip(place);
}
#fragment
void main() {
    float soft = clamp(1 - dot(uv, uv), 0, 1);
    pixel = vec4(fogged(tint.rgb, place), tint.a * soft * soft);
}
