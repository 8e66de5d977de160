/**
 * The programs of the graphics card. Each pixel follows its line of sight through the volume. Places are shares of the
 * volume's sides, from 0 to 1; distances along a line of sight are in mm.
 *
 * Beside variables, the zeros of a vector need their point. Without it Windows takes vec3(x, 0, 0) and vec3(0, y, 0) for one function,
 * cannot tell which is meant, and draws nothing.
 */

/** One triangle that covers the whole picture. */
export const FULL_SCREEN = `#version 300 es
out vec2 place;
void main() {
  place = vec2((gl_VertexID << 1) & 2, gl_VertexID & 2) * 2.0 - 1.0;
  gl_Position = vec4(place, 0, 1);
}`

export const DRAW_VOLUME = `#version 300 es
precision highp float;
precision highp int;
precision highp sampler3D;

in vec2 place;
out vec4 colour;

uniform sampler3D voxels;
/**
 * For each block of 8 x 8 x 8 voxels the highest value in and around it, and the distance in blocks to the next one
 * with something to see.
 */
uniform sampler3D blocks;
/** The volume, four times coarser. */
uniform sampler3D coarse;
/** 1 where voxels were cut away. */
uniform sampler3D removed;
/** For each voxel how much of it belongs to a lesion, and the lesion's number. */
uniform sampler3D lesions;
uniform sampler2D lesionColours;
/** The box within the volume that the lesions' texture covers. */
uniform vec3 lesionsFrom, lesionsSize;
/** A row of colours and opacities for the values from colouringRange.x on; colouringRange.y is 1 divided by their span. */
uniform sampler2D colouring;
uniform vec2 colouringRange;
/** The volume's columns, rows and slices. */
uniform vec3 size;
uniform vec3 spacing;
/** The middle of the view, the ways from there to its right and its upper edge, and 1 mm along the line of sight. */
uniform vec3 middle, right, up, ahead;
/** Directions of length 1 along the volume's sides. */
uniform vec3 toEye, toLight;
/** Moves each pass by a part of a pixel, so that their average has smooth edges. */
uniform vec2 shift;
/** Where the first sample lies, as a share of a step. It differs from pass to pass, so that their average has no rings. */
uniform float firstStep;
uniform float stepMm;
uniform vec3 boxFrom, boxTo;
/** A plane is given by four numbers: the first three, multiplied with a place, and the last give the height above it. */
uniform vec4 cutPlane;
uniform vec3 cutNormal;
uniform int sliceCount;
uniform vec4 slices[4];
/** The values shown black and white in images. */
uniform vec2 greys;
/** Ambient, diffuse, specular, and the power of the specular light. */
uniform vec4 light;
/** Where values change by x in 1 mm, the share y of the opacity is left, and where they change by z, the share w. */
uniform vec4 steepness;
uniform bool areLesionsSeen;
uniform bool isMip, isVolumeShown, isCutFaceGrey;

const float FAR = 1e9;

vec4 colourOf(float value) {
  return texture(colouring, vec2((value - colouringRange.x) * colouringRange.y, 0.5));
}

/** How much values change along one direction. Two voxels on each side count: with only one, slices would show as terraces. */
float changeAlong(vec3 at, vec3 step_) {
  return (texture(voxels, at + step_).r - texture(voxels, at - step_).r) * 0.25
    + (texture(voxels, at + 2.0 * step_).r - texture(voxels, at - 2.0 * step_).r) * 0.125;
}

/** How much values change in 1 mm. This rough figure is enough for a haze, which is not lit and needs no direction. */
float steepnessAt(vec3 at, float value) {
  vec3 d = 1.0 / size;
  vec3 changes = vec3(texture(voxels, at + vec3(d.x, 0.0, 0.0)).r, texture(voxels, at + vec3(0.0, d.y, 0.0)).r, texture(voxels, at + vec3(0.0, 0.0, d.z)).r) - value;
  return length(changes / spacing);
}

vec3 slopeAt(vec3 at) {
  vec3 d = 1.0 / size;
  return vec3(changeAlong(at, vec3(d.x, 0.0, 0.0)), changeAlong(at, vec3(0.0, d.y, 0.0)), changeAlong(at, vec3(0.0, 0.0, d.z))) / spacing;
}

/**
 * The direction that leads out of a surface. Where slices are thick, a surface that lies nearly flat in them would show
 * as terraces by the slope of the voxels alone, so the slope of the coarser volume is added. A thin plate hardly exists
 * in the coarser volume and keeps its own slope.
 */
vec3 outOf(vec3 at, vec3 slope) {
  float thickness = clamp(2.0 * spacing.z / max(spacing.x, spacing.y) - 2.0, 0.0, 1.0);
  if (thickness == 0.0) return -normalize(slope);
  vec3 d = 3.0 / size;
  vec3 fromAfar = vec3(
    texture(coarse, at + vec3(d.x, 0.0, 0.0)).r - texture(coarse, at - vec3(d.x, 0.0, 0.0)).r,
    texture(coarse, at + vec3(0.0, d.y, 0.0)).r - texture(coarse, at - vec3(0.0, d.y, 0.0)).r,
    texture(coarse, at + vec3(0.0, 0.0, d.z)).r - texture(coarse, at - vec3(0.0, 0.0, d.z)).r
  ) / (6.0 * spacing);
  float share = smoothstep(0.2, 0.4, dot(fromAfar, slope) / dot(slope, slope));
  return -normalize(slope + 2.0 * thickness * share * fromAfar);
}

float greyOf(float value) {
  return clamp((value - greys.x) / (greys.y - greys.x), 0.0, 1.0);
}

vec4 sliceAt(vec3 at) {
  float value = texture(voxels, at).r;
  return vec4(vec3(greyOf(value)), smoothstep(0.0, 0.03, (value - greys.x) / (greys.y - greys.x)));
}

/**
 * Where a line of sight enters a box and where it leaves it. "entries" says where it passes the nearer side along each
 * axis.
 */
vec2 throughBox(vec3 start, vec3 way, vec3 from, vec3 to, out vec3 entries) {
  vec3 a = (from - start) / way, b = (to - start) / way;
  entries = min(a, b);
  vec3 exits = max(a, b);
  return vec2(max(entries.x, max(entries.y, entries.z)), min(exits.x, min(exits.y, exits.z)));
}

float lesionAt(vec3 at) {
  vec3 within = (at - lesionsFrom) / lesionsSize;
  // A lesion may reach the end of the volume, where there is no voxel beside it that could be read.
  if (any(lessThan(within, vec3(0))) || any(greaterThanEqual(within, vec3(1)))) return 0.0;
  int number = int(texelFetch(lesions, ivec3(within * vec3(textureSize(lesions, 0))), 0).g * 255.0 + 0.5);
  return texelFetch(lesionColours, ivec2(number, 0), 0).a * texture(lesions, within).r;
}

/** Where the line of sight first meets a lesion that is shown. */
float meetLesion(vec3 start, vec3 way, out vec4 seen) {
  seen = vec4(0);
  if (!areLesionsSeen) return FAR;
  vec3 entries;
  vec2 reach = throughBox(start, way, lesionsFrom, lesionsFrom + lesionsSize, entries);
  float stride = min(spacing.x, min(spacing.y, spacing.z));
  float t = reach.x + stride * 0.01;
  for (int count = 0; count < 3000 && t < reach.y; count++, t += stride) {
    if (lesionAt(start + way * t) < 0.5) continue;
    float before = t - stride;
    for (int halving = 0; halving < 6; halving++) {
      float between = (before + t) / 2.0;
      if (lesionAt(start + way * between) < 0.5) before = between;
      else t = between;
    }
    vec3 at = start + way * t, d = 1.0 / size;
    vec3 slope = vec3(
      lesionAt(at + vec3(d.x, 0.0, 0.0)) - lesionAt(at - vec3(d.x, 0.0, 0.0)),
      lesionAt(at + vec3(0.0, d.y, 0.0)) - lesionAt(at - vec3(0.0, d.y, 0.0)),
      lesionAt(at + vec3(0.0, 0.0, d.z)) - lesionAt(at - vec3(0.0, 0.0, d.z))
    ) / spacing;
    vec3 outwards = length(slope) > 1e-6 ? -normalize(slope) : toEye;
    vec3 within = (at - lesionsFrom) / lesionsSize;
    int number = int(texelFetch(lesions, ivec3(within * vec3(textureSize(lesions, 0))), 0).g * 255.0 + 0.5);
    vec3 rgb = texelFetch(lesionColours, ivec2(number, 0), 0).rgb;
    float shine = pow(max(dot(outwards, normalize(toEye + toLight)), 0.0), 20.0);
    seen = vec4(rgb * (0.25 + 0.85 * max(dot(outwards, toLight), 0.0)) + 0.35 * shine, 0.95);
    return t;
  }
  return FAR;
}

void addBehind(inout vec4 sum, vec3 rgb, float alpha) {
  sum += (1.0 - sum.a) * vec4(rgb * alpha, alpha);
}

/**
 * The part of a line of sight on which the volume is seen, between the crop box and the cutting plane. "cap" leads out
 * of the face where it begins.
 */
vec2 seenPart(vec3 start, vec3 way, out vec3 cap) {
  vec3 entries;
  vec2 reach = throughBox(start, way, boxFrom, boxTo, entries);
  cap = reach.x == entries.x ? vec3(-sign(way.x), 0.0, 0.0) : reach.x == entries.y ? vec3(0.0, -sign(way.y), 0.0) : vec3(0.0, 0.0, -sign(way.z));
  if (cutPlane != vec4(0)) {
    float height = dot(cutPlane.xyz, start) + cutPlane.w, climb = dot(cutPlane.xyz, way);
    float meets = -height / climb;
    if (abs(climb) < 1e-7) reach.y = height < 0.0 ? -FAR : reach.y;
    else if (climb < 0.0) reach.y = min(reach.y, meets);
    else if (meets > reach.x) {
      reach.x = meets;
      cap = -cutNormal;
    }
  }
  if (!isVolumeShown) reach.y = -FAR;
  return reach;
}

/**
 * The next sample behind a cube of blocks that can be passed over. "clear" is the number of blocks to each side of this
 * one.
 */
float behindBlocks(vec3 start, vec3 way, vec3 block, float clear, float t) {
  vec3 ends = ((block + mix(1.0 - vec3(clear), vec3(clear), step(0.0, way))) * 8.0 / size - start) / way;
  return t + max(1.0, ceil((min(ends.x, min(ends.y, ends.z)) - t) / stepMm)) * stepMm;
}

vec3 blockAt(vec3 at) {
  return floor(clamp(at, 0.0, 0.999999) * size / 8.0);
}

/** The highest value on a line of sight, or -FAR where it misses the volume. */
float brightestOn(vec3 start, vec3 way, vec2 reach) {
  float highest = -FAR, top = reach.x;
  float t = reach.x + firstStep * stepMm;
  for (int count = 0; count < 4000 && t < reach.y; count++) {
    vec3 at = start + way * t;
    vec3 block = blockAt(at);
    if (texelFetch(blocks, ivec3(block), 0).r <= highest) {
      t = behindBlocks(start, way, block, 1.0, t);
      continue;
    }
    float value = texture(voxels, at).r;
    if (value > highest) {
      highest = value;
      top = t;
    }
    t += stepMm;
  }
  if (highest == -FAR) return highest;
  // A vessel as thin as a voxel may be a good deal brighter between two samples.
  for (float part = -0.4; part < 0.5; part += 0.2) highest = max(highest, texture(voxels, start + way * clamp(top + part * stepMm, reach.x, reach.y)).r);
  return highest;
}

/**
 * Colour and opacity of the tissue at a sample. On a cap, which is a face where the volume is cut, the colour is nearly
 * flat.
 */
vec4 tissueAt(vec3 at, float value, vec4 seen, bool isCap, vec3 cap) {
  float alpha = 1.0 - pow(1.0 - min(seen.a, 0.9999), stepMm);
  vec3 rgb = seen.rgb;
  bool isHaze = light.x + light.y == 0.0;
  vec3 slope = isHaze ? vec3(0) : slopeAt(at);
  float steep = isHaze ? steepnessAt(at, value) : length(slope);
  alpha *= mix(steepness.y, steepness.w, clamp((steep - steepness.x) / (steepness.z - steepness.x), 0.0, 1.0));
  vec3 outwards = isCap ? cap : isHaze || steep < 1e-6 ? toEye : outOf(at, slope);
  if (isCutFaceGrey && texture(removed, at + outwards * 1.5 / size).r > 0.3) {
    rgb = vec3(greyOf(texture(voxels, at - outwards * 1.5 / size).r));
    alpha = 1.0;
  } else if (isCap && !isHaze) {
    // Strong light on a flat face would wash out the tissue that it shows.
    rgb *= 0.55 + 0.35 * abs(dot(outwards, toLight));
  } else if (!isHaze) {
    // At the rim of a surface, the slope may seem to lead away from the eye. What is seen there is the edge of the surface.
    float away = min(0.0, dot(outwards, toEye));
    outwards = away < -0.7 ? -outwards : normalize(outwards - away * toEye);
    // The outermost voxels are half air. The tissue beneath them has the true colour.
    rgb = colourOf(max(value, texture(voxels, at - outwards * 1.5 / size).r)).rgb;
    float shine = pow(max(dot(outwards, normalize(toEye + toLight)), 0.0), light.w);
    float facing = dot(outwards, toLight);
    // Some light reaches surfaces that face away from it, which would look flat otherwise.
    float reached = mix(max(facing, 0.0), 0.5 + 0.5 * facing, 0.35);
    rgb = rgb * (light.x + light.y * reached) + light.z * shine;
  }
  return vec4(rgb, alpha);
}

void main() {
  vec2 shifted = place + shift;
  vec3 start = middle + right * shifted.x + up * shifted.y;
  vec3 way = mix(ahead, vec3(1e-7), lessThan(abs(ahead), vec3(1e-7)));

  vec3 entries, cap;
  vec2 whole = throughBox(start, way, vec3(0), vec3(1), entries);
  colour = vec4(0);
  if (whole.x >= whole.y) return;
  vec2 reach = seenPart(start, way, cap);

  vec4 sum = vec4(0), lesion;
  /** Where the line of sight meets up to four images and a lesion. */
  float meets[5] = float[5](FAR, FAR, FAR, FAR, meetLesion(start, way, lesion));

  if (isMip) {
    float highest = brightestOn(start, way, reach);
    if (highest > -FAR) {
      // The brightest point does not say what lies before or behind it, so a lesion is always shown in front.
      vec4 seen = colourOf(highest);
      addBehind(sum, lesion.rgb, lesion.a);
      addBehind(sum, seen.rgb, seen.a);
    }
    reach.y = -FAR;
  }

  for (int each = 0; each < sliceCount; each++) {
    float height = dot(slices[each].xyz, start) + slices[each].w, climb = dot(slices[each].xyz, way);
    float hit = abs(climb) < 1e-7 ? FAR : -height / climb;
    // Within the volume, the dim rim of an image would draw a line around the skin.
    bool isRim = hit > reach.x && hit < reach.y && greyOf(texture(voxels, start + way * hit).r) < 0.2;
    meets[each] = hit > whole.x && hit < whole.y && !isRim ? hit : FAR;
  }
  float next = min(min(min(meets[0], meets[1]), min(meets[2], meets[3])), meets[4]);

  float t = reach.x + firstStep * stepMm;
  for (int count = 0; count < 6000 && sum.a < 0.985; count++) {
    float end = min(next, reach.y), value = 0.0;
    vec3 at = start;
    vec4 seen = vec4(0);
    // Searching has a loop of its own. Without a graphics card, each round of a loop costs as much as all that stands in it.
    while (t < end) {
      at = start + way * t;
      vec3 block = blockAt(at);
      float clear = texelFetch(blocks, ivec3(block), 0).g;
      if (clear > 0.0) {
        t = behindBlocks(start, way, block, clear, t);
        continue;
      }
      value = texture(voxels, at).r;
      seen = colourOf(value);
      if (seen.a > 0.004) break;
      t += stepMm;
    }
    if (t >= end) {
      if (next == FAR) break;
      seen = next == meets[4] ? lesion : sliceAt(start + way * next);
      addBehind(sum, seen.rgb, seen.a);
      float passed = next;
      next = FAR;
      for (int each = 0; each < 5; each++) if (meets[each] > passed) next = min(next, meets[each]);
      continue;
    }
    seen = tissueAt(at, value, seen, t - reach.x < 1.01 * stepMm, cap);
    addBehind(sum, seen.rgb, seen.a);
    t += stepMm;
  }
  colour = sum;
}`

/** Shows the average of the passes, which may be smaller than the view. */
export const SHOW_GATHERED = `#version 300 es
precision highp float;
in vec2 place;
out vec4 colour;
uniform sampler2D gathered;
uniform vec2 part;
void main() {
  colour = vec4(texture(gathered, (place * 0.5 + 0.5) * part).rgb, 1);
}`
