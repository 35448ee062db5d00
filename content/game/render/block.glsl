// Panels that nobody sees through: nearer than the whole world, so that nothing behind them is drawn.
#shader Bay/Block
#cull off
#colour off
#depth always on
#pass Forward
#vertex
void main() {
    gl_Position = toClip(toWorld(vertexPosition));
    gl_Position.z = gl_Position.w;
}
#fragment
void main() { pixel = vec4(0); }
