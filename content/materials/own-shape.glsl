// The last pass of a figure's shader: it marks what is seen of the figure, whose parts lie before each other, so that the first can leave that out.
// Whoever includes it says by which number: #stencil 64 always replace
#pass Mark
#colour off
#depth less-equal off
#vertex
void main() {
    bend();
    vec3 place = toWorld(vertexPosition);
    vec4 nearer = toClip(place + normalize(camera.position - place) * 0.02);
    gl_Position = toClip(place);
    gl_Position.z = nearer.z / nearer.w * gl_Position.w;
}
#fragment
void main() { pixel = vec4(0); }
