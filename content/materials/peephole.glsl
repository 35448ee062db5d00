// A hole that is laid over the picture: what asks for it isn't drawn there, and shows what it hides.
#shader Bay/Peephole
#pass StencilMask
#colour off
#depth less-equal off
#stencil 1 always replace
#vertex
void main() { gl_Position = toClip(toWorld(vertexPosition)); }
#fragment
void main() { pixel = vec4(0); }
