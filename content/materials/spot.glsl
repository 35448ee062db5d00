// The soft dark spot below somebody's feet, which shows where they stand also in the shade.
#shader Bay/Spot
#queue 2900
#cull off
#depth less-equal off
#stencil _StencilRef _StencilComp keep
#blend zero source-colour                               // it darkens the ground, also at night
uniform int _StencilRef = 0;                            // inside a panel it shows only where this stands
uniform int _StencilComp = 0;
uniform colour _Color = vec4(0.18, 0.18, 0.45, 0.5);
uniform colour _BaseColor = vec4(1);
varying vec2 uv;
#pass Forward
#vertex
void main() {
    uv = vertexUv0.xy * 2 - 1;
    vec3 place = toWorld(vertexPosition);
    gl_Position = toClip(place + normalize(camera.position - place) * 0.06);      // over the ground that it lies on
}
#fragment
void main() {
    float soft = clamp(1 - length(uv), 0, 1);
    pixel = vec4(mix(vec3(1), _Color.rgb, _Color.a * _BaseColor.a * soft * soft * (3 - 2 * soft)), 1);
}
