// Marks a part of the picture, without showing anything, for models that may only be seen there.
#shader Bay/Cut
#cull off
#colour off
#depth always off
#stencil _StencilValue always replace
#pass Forward
#vertex
void main() { gl_Position = toClip(toWorld(vertexPosition)); }
#fragment
void main() { pixel = vec4(0); }
