// The same shape, a little larger and turned inside out. It grows away from its middle: along the normals it would tear at hard edges.
#shader Showcase/Outline
#cull front
uniform colour _Color = vec4(1);
uniform float _Width = 0.035;
uniform vec4 _Middle = vec4(0);
#pass Forward
#vertex
void main() { gl_Position = toClip(toWorld(vertexPosition) + toWorldDirection(normalize(vertexPosition - _Middle.xyz)) * _Width); }
#fragment
void main() { pixel = _Color; }
