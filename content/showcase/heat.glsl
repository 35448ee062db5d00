// A coloured square over a place seen from above, whatever stands there.
#shader Showcase/Heat
#queue 3200
#cull off
#depth always off
#blend source-alpha 1-source-alpha
uniform colour _Color = vec4(1);
#pass Forward
#vertex
void main() { gl_Position = toClip(toWorld(vertexPosition)); }
#fragment
void main() { pixel = _Color; }
