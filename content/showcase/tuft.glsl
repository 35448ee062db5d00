// Grass that takes its colour from a picture of the ground below it, and sways.
#shader Showcase/Tuft
#cull off
#include materials/wind.glsl
uniform sampler2D _GroundMap = white;                   // the ground from above, with its light
uniform vec4 _worldBeginPos;                            // where that begins and ends in the world
uniform vec4 _worldEndPos = vec4(1);
varying vec3 place;
varying vec3 ground;
varying vec4 tip;                                       // a colour of its own, and how much of it
#pass Forward
#vertex
void main() {
    place = toWorld(vertexPosition);
    vec3 root = toWorld(vec3(0));
    vec2 at = (root.xz - _worldBeginPos.xz) / (_worldEndPos.xz - _worldBeginPos.xz), wind = windAhead();
    float tall = place.y - root.y, gust = 0.5 + 0.5 * sin(dot(root.xz, wind) * 0.9 - camera.time * windSpeed());
    place += vec3(wind.x, -0.3, wind.y) * (gust * windForce() * tall * 0.35);
    ground = textureLod(_GroundMap, at, 0).rgb;
    tip = vec4(vertexColour.rgb, clamp(tall * 2, 0, 0.6));
    gl_Position = toClip(place);
}
#fragment
void main() { pixel = vec4(fogged(mix(ground, tip.rgb * lightAt(place, vec3(0, 1, 0)), tip.a), place), 1); }
