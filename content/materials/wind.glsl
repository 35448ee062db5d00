// The wind of a place, as its look has it: towards where, as X and Z; in between how quick its gusts are, and last how strong.
uniform vec4 _GlobalWindParams = vec4(0.8, 2, 0.6, 5);
uniform float _WaveFactor = 1;

vec2 windAhead() { return _GlobalWindParams.xz; }
float windSpeed() { return _GlobalWindParams.y * 0.5; }                    // both are 1 in a usual wind
float windForce() { return _GlobalWindParams.w * 0.2 * _WaveFactor; }
