// The same shape, a little larger and turned inside out. It grows away from its middle: along the normals it would tear at hard edges.
#shader Showcase/Outline
#cull front
uniform colour _Color = vec4(1);
uniform float _Width = 0.035;
uniform vec4 _Middle = vec4(0);
uniform float _Behind = 0;                              // metres further away, so that the shape covers lines within
#pass Forward
#vertex
void main() {
    vec3 place = toWorld(vertexPosition) + toWorldDirection(normalize(vertexPosition - _Middle.xyz)) * _Width;
    gl_Position = toClip(place + normalize(place - camera.position) * _Behind);
}
#fragment
void main() { pixel = _Color; }
