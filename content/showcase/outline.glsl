// The same shape, a little larger and turned inside out.
#shader Showcase/Outline
#cull front
uniform colour _Color = vec4(1);
uniform float _Width = 0.035;
#pass Forward
#vertex
void main() { gl_Position = toClip(toWorld(vertexPosition) + toWorldDirection(vertexNormal) * _Width); }
#fragment
void main() { pixel = _Color; }
