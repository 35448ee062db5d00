#shader AstcEncoder/GPUTextureCompress
#keyword _COMPRESS_ASTC4x4 _COMPRESS_ASTC5x5 _COMPRESS_ASTC6x6
#cull off
#depth always off
// Packs a picture into blocks of ASTC: each pixel of the result is one block, with two colours and a share of 0 to 3 for each of its texels.
// Those of 4 x 4 texels are blocks of BC7, as everywhere on a desktop, with shares of 0 to 15.
uniform sampler2D _CompressSourceTexture = black;
uniform int _CompressSourceTexture_MipLevel;
uniform int integer_from_quints[125];       // three digits from 0 to 4 in seven bits
uniform int color_quant_table[256];         // a colour as the number of the nearest of 80 levels

#pass Compress
#vertex
void main() { gl_Position = vec4(vertexPosition.xy, 0, 1); }
#fragment
out uvec4 block;

#ifdef _COMPRESS_ASTC4x4
const int side = 4;
#elif defined(_COMPRESS_ASTC6x6)
const int side = 6;
const uint head = 0x108u;                   // a grid of 6 x 6 shares with two bits
#else
const int side = 5;
const uint head = 0xE2u;
#endif

vec3 texelOf(ivec2 corner, int i) { return texelFetch(_CompressSourceTexture, corner + ivec2(i % side, i / side), _CompressSourceTexture_MipLevel).rgb; }

void put(int at, uint value, int bits) {
    block[at >> 5] |= value << (at & 31);
    if ((at & 31) + bits > 32) block[(at >> 5) + 1] |= value >> (32 - (at & 31));
}

#ifdef _COMPRESS_ASTC4x4
// One pair of colours with seven bits and an odd end, and no gaps between them.
void fill(ivec2 corner, vec3 low, vec3 high) {
    ivec3 from = ivec3(clamp(low * 127.5, 0, 127)), to = ivec3(clamp(high * 127.5, 0, 127));
    vec3 start = vec3(from * 2 + 1), way = vec3((to - from) * 2);
    int shares[16];
    for (int i = 0; i < 16; i++) shares[i] = int(clamp(dot(texelOf(corner, i) * 255 - start, way) / max(dot(way, way), 1), 0, 1) * 15 + 0.5);
    if (shares[0] > 7) {                    // the first one has only three bits
        ivec3 spare = from; from = to; to = spare;
        for (int i = 0; i < 16; i++) shares[i] = 15 - shares[i];
    }
    block = uvec4(0);
    put(6, 1u, 1);
    for (int i = 0; i < 3; i++) {
        put(7 + i * 14, uint(from[i]), 7);
        put(14 + i * 14, uint(to[i]), 7);
    }
    put(49, 0xFFFFu, 16);                   // nothing shines through, and both ends are odd
    put(65, uint(shares[0]), 3);
    for (int i = 1; i < 16; i++) put(64 + i * 4, uint(shares[i]), 4);
}
#else
int quantized(float c) {
    int v = int(clamp(c, 0, 1) * 255 + 0.5);
#ifdef _COMPRESS_ASTC6x6
    v = color_quant_table[v];
#endif
    return v;
}

int levelOf(int code) {
#ifdef _COMPRESS_ASTC6x6
    int a = (code & 1) * 511, high = code >> 1 & 7, t = (code >> 4) * 13 + (high << 6 | high >> 1) ^ a;
    return a & 0x80 | t >> 2;
#else
    return code;
#endif
}
#endif

void main() {
    ivec2 corner = ivec2(gl_FragCoord.xy) * side;
    vec3 low = vec3(1), high = vec3(0), middle = vec3(0);
    for (int i = 0; i < side * side; i++) {
        vec3 c = texelOf(corner, i);
        low = min(low, c);
        high = max(high, c);
        middle += c / (side * side);
    }
    // Which corners of the box the colours lie between.
    vec2 along = vec2(0);
    for (int i = 0; i < side * side; i++) {
        vec3 c = texelOf(corner, i) - middle;
        along += c.rb * c.g;
    }
    if (along.x < 0) { float r = low.r; low.r = high.r; high.r = r; }
    if (along.y < 0) { float b = low.b; low.b = high.b; high.b = b; }
#ifdef _COMPRESS_ASTC4x4
    fill(corner, low, high);
#else
    ivec3 first = ivec3(quantized(low.r), quantized(low.g), quantized(low.b)), second = ivec3(quantized(high.r), quantized(high.g), quantized(high.b));
    ivec3 from = ivec3(levelOf(first.r), levelOf(first.g), levelOf(first.b)), to = ivec3(levelOf(second.r), levelOf(second.g), levelOf(second.b));
    if (to.r + to.g + to.b < from.r + from.g + from.b) {        // the darker one comes first
        ivec3 spare = first; first = second; second = spare;
        spare = from; from = to; to = spare;
    }

    block = uvec4(0);
    put(0, head, 11);
    put(13, 8u, 4);                         // two plain colours
    int codes[6] = int[](first.r, second.r, first.g, second.g, first.b, second.b);
#ifdef _COMPRESS_ASTC6x6
    for (int i = 0; i < 6; i += 3) {
        int at = 17 + i / 3 * 19, fives = integer_from_quints[(codes[i] >> 4) + (codes[i + 1] >> 4) * 5 + (codes[i + 2] >> 4) * 25];
        put(at, uint(codes[i] & 15 | (fives & 7) << 4 | (codes[i + 1] & 15) << 7 | (fives >> 3 & 3) << 11 | (codes[i + 2] & 15) << 13 | (fives >> 5) << 17), 19);
    }
#else
    for (int i = 0; i < 6; i++) put(17 + i * 8, uint(codes[i]), 8);
#endif
    vec3 way = vec3(to - from);
    float whole = max(dot(way, way), 1);
    for (int i = 0; i < side * side; i++) {
        vec3 c = texelOf(corner, i) * 255 - vec3(from);
        int share = int(clamp(dot(c, way) / whole, 0, 1) * 3 + 0.5);
        put(126 - i * 2, uint((share & 1) << 1 | share >> 1), 2);     // from the end on, and backwards
    }
#endif
}
