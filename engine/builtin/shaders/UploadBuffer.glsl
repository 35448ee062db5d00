// Brings pieces of up to 16 vectors from where they were gathered to where each belongs.
readonly buffer UploadInfoBuffer { uvec4 orders[]; };           // from, to, how many
readonly buffer SrcBuffer { uvec4 source[]; };
buffer DstBuffer { uvec4 target[]; };
readonly buffer UploadInfo_Offset_Count { uint firstOrder, orderCount; };
#kernel Upload 64
void Upload() {
    if (gl_GlobalInvocationID.x >= orderCount) return;
    uvec4 order = orders[firstOrder + gl_GlobalInvocationID.x];
    for (uint i = 0u; i < order.z; i++) target[order.y + i] = source[order.x + i];
}
