import type { Correction } from '../correction.ts'

/**
 * The mean of all that lies within a pixel of the screen. `at` is its middle in the texture. An image that is shown pixel by pixel or
 * larger stays as sharp as it is.
 */
const meanInPixel = `
vec4 meanInPixel(vec2 at) {
  vec2 right = dFdx(at);
  vec2 down = dFdy(at);
  vec2 size = vec2(textureSize(texture1, 0));
  vec2 reach = vec2(length(right * size), length(down * size));
  if (max(reach.x, reach.y) < 1.01) return texture2D(texture1, at);
  ivec2 count = ivec2(clamp(ceil(reach), 1.0, 64.0));
  // Each sample is the mean of a pixel of the image already.
  vec2 rest = sqrt(1.0 - 1.0 / max(reach * reach, 1.0));
  right *= rest.x;
  down *= rest.y;
  vec4 sum = vec4(0.0);
  for (int y = 0; y < count.y; y++) {
    for (int x = 0; x < count.x; x++) {
      sum += texture2D(texture1, at + right * ((float(x) + 0.5) / float(count.x) - 0.5) + down * ((float(y) + 0.5) / float(count.y) - 0.5));
    }
  }
  return sum / float(count.x * count.y);
}`

/**
 * An image larger than its place on screen is drawn from single pixels of it. On films wires then look broken, thin lines are
 * missing, and of small bright specks every second one. Of the callipers in an ultrasound picture single arms are gone, and the noise
 * of an image that is hardly reduced, such as an angiogram on a common screen, looks woven.
 */
export const thinLinesBreakUp: Correction = {
  '@kitware/vtk.js/Rendering/OpenGL/ImageMapper.js': [
    ['"uniform sampler2D texture1;"', `"uniform sampler2D texture1;", ${JSON.stringify(meanInPixel)}`],
    ['float intensity = texture2D(texture1, tcoordVCVSOutput).r;', 'float intensity = meanInPixel(tcoordVCVSOutput).r;'],
    ['texture2D(texture1, tcoordVCVSOutput.st)', 'meanInPixel(tcoordVCVSOutput)'],
  ],
}
