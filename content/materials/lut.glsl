// Fills the table of colours: 32 squares of 32 pixels, red to the right, green up, a square for each blue. Bright colours find room in it.
#shader Lantern Bay/Colour Table
#depth always off
#cull off
uniform int _IsDirty = 1;
uniform vec4 _HueSatConP = vec4(0, 0, 0, 0);        // hue in degrees; saturation, contrast and brightness from -100 to 100
uniform colour _Filter = vec4(1);
uniform vec4 _Shadows = vec4(0);                    // added to dark colours
uniform vec4 _Highlights = vec4(0);                 // and to bright ones
uniform float _Warmth = 0;                          // -1 to 1
varying vec2 uv;
#pass Forward
#vertex
void main() { uv = vertexPosition.xy; gl_Position = vec4(vertexPosition.xy * 2 - 1, 0, 1); }
#fragment
// Dark and middle colours stay as they are; brighter ones keep their hue, and only the very brightest turn white.
vec3 fit(vec3 c) {
    float most = max(c.r, max(c.g, c.b)), over = max(most - 0.85, 0), fitted = min(most, 0.85) + 0.15 * over / (over + 0.4);
    vec3 each = min(c, vec3(0.85)) + 0.15 * max(c - 0.85, 0) / (max(c - 0.85, 0) + 0.4);
    return mix(mix(c * (fitted / max(most, 1e-4)), each, 0.5), vec3(fitted), 0.5 * clamp(most * 0.15 - 0.45, 0, 1));
}

void main() {
    vec2 at = floor(uv * vec2(1024, 32));
    vec3 c = vec3(mod(at.x, 32), at.y, floor(at.x / 32)) / 31;
    c = toGamma(fit(c * c / max(1 - c * c, 1e-3)));     // the last one stands for all that is brighter
    float turn = radians(_HueSatConP.x), grey;
    vec3 axis = vec3(0.57735);
    c = c * cos(turn) + cross(axis, c) * sin(turn) + axis * dot(axis, c) * (1 - cos(turn));
    grey = dot(c, vec3(0.3, 0.59, 0.11));
    c = mix(vec3(grey), c, 1 + _HueSatConP.y / 100);
    c = (c - 0.5) * (1 + _HueSatConP.z / 100) + 0.5 + _HueSatConP.w / 100;
    c *= vec3(1 + 0.1 * _Warmth, 1, 1 - 0.1 * _Warmth) * toGamma(_Filter.rgb);
    c += _Shadows.rgb * (1 - smoothstep(0, 0.5, grey)) + _Highlights.rgb * smoothstep(0.5, 1, grey);
    pixel = vec4(sqrt(toLinear(clamp(c, 0, 1))), 1);
}
