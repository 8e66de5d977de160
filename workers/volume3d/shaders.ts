/** Looks along each line of sight through the volume. Places are shares of the volume's sides; ways along a line are in mm. */

export const SCREEN = `#version 300 es
out vec2 place;
void main() {
  place = vec2((gl_VertexID << 1) & 2, gl_VertexID & 2) * 2.0 - 1.0;
  gl_Position = vec4(place, 0, 1);
}`

/** Blocks have eight voxels on each side. */
export const LOOK_THROUGH = `#version 300 es
precision highp float;
precision highp int;
precision highp sampler3D;

in vec2 place;
out vec4 colour;

uniform sampler3D voxels;
/** The highest value in and around each block, and how many blocks it is from there to the next one that can be seen. */
uniform sampler3D blocks;
/** The volume, four times coarser. */
uniform sampler3D coarse;
/** 1 where cuts have removed something. */
uniform sampler3D removed;
/** How much of a place belongs to a lesion, and to which. */
uniform sampler3D lesions;
uniform sampler2D lesionColours;
uniform vec3 lesionsFrom, lesionsSize;
uniform sampler2D look;
uniform vec2 lookRange;
uniform vec3 size;
uniform vec3 spacing;
uniform vec3 middle, right, up, ahead;
/** The same, along the volume's sides. */
uniform vec3 toEye, toLight;
uniform vec2 shift;
uniform float grain;
uniform float pace;
uniform vec3 boxFrom, boxTo;
uniform vec4 cutPlane;
uniform vec3 cutNormal;
uniform int sliceCount;
uniform vec4 slices[4];
uniform vec2 greys;
uniform vec4 light;
uniform vec4 steepness;
uniform bool areLesionsSeen;
uniform bool isMip, isVolumeShown, isCutFaceGrey;

const float FAR = 1e9;

vec4 lookOf(float value) {
  return texture(look, vec2((value - lookRange.x) * lookRange.y, 0.5));
}

/** Along one direction, from two voxels on each side: from one alone, slices would show as terraces. */
float changeAlong(vec3 at, vec3 step_) {
  return (texture(voxels, at + step_).r - texture(voxels, at - step_).r) * 0.25
    + (texture(voxels, at + 2.0 * step_).r - texture(voxels, at - 2.0 * step_).r) * 0.125;
}

/** How much values change in 1 mm, for a haze that has no surface to speak of. */
float steepnessAt(vec3 at, float value) {
  vec3 d = 1.0 / size;
  vec3 changes = vec3(texture(voxels, at + vec3(d.x, 0, 0)).r, texture(voxels, at + vec3(0, d.y, 0)).r, texture(voxels, at + vec3(0, 0, d.z)).r) - value;
  return length(changes / spacing);
}

vec3 slopeAt(vec3 at) {
  vec3 d = 1.0 / size;
  return vec3(changeAlong(at, vec3(d.x, 0, 0)), changeAlong(at, vec3(0, d.y, 0)), changeAlong(at, vec3(0, 0, d.z))) / spacing;
}

/**
 * The way out of a surface. Each thick slice has only a part of one that lies nearly flat in it: by its own slope alone,
 * it would show as terraces. A thin plate has no slope to speak of from afar, and keeps its own.
 */
vec3 outOf(vec3 at, vec3 slope) {
  float thickness = clamp(2.0 * spacing.z / max(spacing.x, spacing.y) - 2.0, 0.0, 1.0);
  if (thickness == 0.0) return -normalize(slope);
  vec3 d = 3.0 / size;
  vec3 fromAfar = vec3(
    texture(coarse, at + vec3(d.x, 0, 0)).r - texture(coarse, at - vec3(d.x, 0, 0)).r,
    texture(coarse, at + vec3(0, d.y, 0)).r - texture(coarse, at - vec3(0, d.y, 0)).r,
    texture(coarse, at + vec3(0, 0, d.z)).r - texture(coarse, at - vec3(0, 0, d.z)).r
  ) / (6.0 * spacing);
  float share = smoothstep(0.2, 0.4, dot(fromAfar, slope) / dot(slope, slope));
  return -normalize(slope + 2.0 * thickness * share * fromAfar);
}

/** What is cut off casts no shadow. */
float shadowFrom(vec3 at) {
  bool isSeen = all(greaterThan(at, boxFrom)) && all(lessThan(at, boxTo)) && (cutPlane == vec4(0) || dot(cutPlane.xyz, at) + cutPlane.w > 0.0);
  return isSeen ? lookOf(texture(coarse, at).r).a : 0.0;
}

/** How much of the light from all around comes to a place on a surface, judged by what stands above it. */
float openness(vec3 at, vec3 outwards) {
  vec3 mm = 1.0 / (size * spacing);
  float hidden = 0.45 * shadowFrom(at + (outwards * 4.0 + toLight * 1.0) * mm)
    + 0.35 * shadowFrom(at + (outwards * 8.0 + toLight * 4.0) * mm)
    + 0.30 * shadowFrom(at + (outwards * 13.0 + toLight * 10.0) * mm);
  return 1.0 - min(hidden, 0.8);
}

float greyOf(float value) {
  return clamp((value - greys.x) / (greys.y - greys.x), 0.0, 1.0);
}

vec4 sliceAt(vec3 at) {
  float value = texture(voxels, at).r;
  return vec4(vec3(greyOf(value)), smoothstep(0.0, 0.03, (value - greys.x) / (greys.y - greys.x)));
}

float lesionAt(vec3 at) {
  vec3 within = (at - lesionsFrom) / lesionsSize;
  int number = int(texelFetch(lesions, ivec3(within * vec3(textureSize(lesions, 0))), 0).g * 255.0 + 0.5);
  return texelFetch(lesionColours, ivec2(number, 0), 0).a * texture(lesions, within).r;
}

/** Where the line of sight first meets a lesion that is shown. */
float meetLesion(vec3 start, vec3 way, out vec4 seen) {
  seen = vec4(0);
  if (!areLesionsSeen) return FAR;
  vec3 a = (lesionsFrom - start) / way, b = (lesionsFrom + lesionsSize - start) / way;
  vec3 near3 = min(a, b), far3 = max(a, b);
  float far = min(far3.x, min(far3.y, far3.z));
  float stride = min(spacing.x, min(spacing.y, spacing.z));
  float t = max(near3.x, max(near3.y, near3.z)) + stride * 0.01;
  for (int turn = 0; turn < 3000 && t < far; turn++, t += stride) {
    if (lesionAt(start + way * t) < 0.5) continue;
    float before = t - stride;
    for (int half_ = 0; half_ < 6; half_++) {
      float between = (before + t) / 2.0;
      if (lesionAt(start + way * between) < 0.5) before = between;
      else t = between;
    }
    vec3 at = start + way * t, d = 1.0 / size;
    vec3 slope = vec3(
      lesionAt(at + vec3(d.x, 0, 0)) - lesionAt(at - vec3(d.x, 0, 0)),
      lesionAt(at + vec3(0, d.y, 0)) - lesionAt(at - vec3(0, d.y, 0)),
      lesionAt(at + vec3(0, 0, d.z)) - lesionAt(at - vec3(0, 0, d.z))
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

void main() {
  vec2 at2 = place + shift;
  vec3 start = middle + right * at2.x + up * at2.y;
  vec3 way = mix(ahead, vec3(1e-7), lessThan(abs(ahead), vec3(1e-7)));

  vec3 a = -start / way, b = (1.0 - start) / way;
  vec3 near3 = min(a, b), far3 = max(a, b);
  float outerNear = max(near3.x, max(near3.y, near3.z));
  float outerFar = min(far3.x, min(far3.y, far3.z));
  colour = vec4(0);
  if (outerNear >= outerFar) return;

  a = (boxFrom - start) / way;
  b = (boxTo - start) / way;
  near3 = min(a, b);
  far3 = max(a, b);
  float near = max(near3.x, max(near3.y, near3.z));
  float far = min(far3.x, min(far3.y, far3.z));
  vec3 cap = near == near3.x ? vec3(-sign(way.x), 0, 0) : near == near3.y ? vec3(0, -sign(way.y), 0) : vec3(0, 0, -sign(way.z));
  if (cutPlane != vec4(0)) {
    float height = dot(cutPlane.xyz, start) + cutPlane.w, climb = dot(cutPlane.xyz, way);
    float meets = -height / climb;
    if (abs(climb) < 1e-7) far = height < 0.0 ? -FAR : far;
    else if (climb < 0.0) far = min(far, meets);
    else if (meets > near) {
      near = meets;
      cap = -cutNormal;
    }
  }
  if (!isVolumeShown) far = -FAR;

  float t = near + grain * pace;
  vec4 sum = vec4(0), lesion;
  float meets[5] = float[5](FAR, FAR, FAR, FAR, meetLesion(start, way, lesion));

  if (isMip) {
    float highest = -FAR, top = near;
    for (int turn = 0; turn < 4000 && t < far; turn++) {
      vec3 at = start + way * t;
      vec3 block = floor(clamp(at, 0.0, 0.999999) * size / 8.0);
      if (texelFetch(blocks, ivec3(block), 0).r <= highest) {
        vec3 ends = ((block + step(0.0, way)) * 8.0 / size - start) / way;
        t += max(1.0, ceil((min(ends.x, min(ends.y, ends.z)) - t) / pace)) * pace;
        continue;
      }
      float value = texture(voxels, at).r;
      if (value > highest) {
        highest = value;
        top = t;
      }
      t += pace;
    }
    if (highest > -FAR) {
      // What is as thin as a voxel is a good deal brighter between two steps.
      for (float part = -0.4; part < 0.5; part += 0.2) highest = max(highest, texture(voxels, start + way * clamp(top + part * pace, near, far)).r);
      vec4 seen = lookOf(highest);
      // The brightest point says nothing of what lies before it or behind: lesions shine through.
      addBehind(sum, lesion.rgb, lesion.a);
      addBehind(sum, seen.rgb, seen.a);
    }
    far = -FAR;
  }

  for (int each = 0; each < sliceCount; each++) {
    float height = dot(slices[each].xyz, start) + slices[each].w, climb = dot(slices[each].xyz, way);
    float hit = abs(climb) < 1e-7 ? FAR : -height / climb;
    // Around the skin of a volume that is shown, the dim rim of an image would draw a line.
    bool isRim = hit > near && hit < far && greyOf(texture(voxels, start + way * hit).r) < 0.2;
    meets[each] = hit > outerNear && hit < outerFar && !isRim ? hit : FAR;
  }
  float next = min(min(min(meets[0], meets[1]), min(meets[2], meets[3])), meets[4]);

  for (int turn = 0; turn < 6000 && sum.a < 0.985; turn++) {
    float end = min(next, far), value = 0.0;
    vec3 at = start;
    vec4 seen = vec4(0);
    // A loop of its own: without a graphics card, each turn of a loop pays for all that stands in it, seen or not.
    while (t < end) {
      at = start + way * t;
      vec3 block = floor(clamp(at, 0.0, 0.999999) * size / 8.0);
      float clear = texelFetch(blocks, ivec3(block), 0).g;
      if (clear > 0.0) {
        vec3 ends = ((block + mix(1.0 - vec3(clear), vec3(clear), step(0.0, way))) * 8.0 / size - start) / way;
        t += max(1.0, ceil((min(ends.x, min(ends.y, ends.z)) - t) / pace)) * pace;
        continue;
      }
      value = texture(voxels, at).r;
      seen = lookOf(value);
      if (seen.a > 0.004) break;
      t += pace;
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
    bool isCap = t - near < 1.01 * pace;
    float alpha = 1.0 - pow(1.0 - min(seen.a, 0.9999), pace);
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
      // A flat face shows the tissue; light on it would only wash it out.
      rgb *= 0.55 + 0.35 * abs(dot(outwards, toLight));
    } else if (!isHaze) {
      // At the rim of a surface its slope may seem to lead away from the eye: what is seen there is its edge.
      float away = min(0.0, dot(outwards, toEye));
      outwards = away < -0.7 ? -outwards : normalize(outwards - away * toEye);
      // The outermost voxels are half air: what lies beneath has the colour of the tissue.
      rgb = lookOf(max(value, texture(voxels, at - outwards * 1.5 / size).r)).rgb;
      float open = openness(at, outwards);
      float shine = pow(max(dot(outwards, normalize(toEye + toLight)), 0.0), light.w);
      float facing = dot(outwards, toLight);
      // Some of it comes round the edge, or what is turned away would look flat.
      float reached = mix(max(facing, 0.0), 0.5 + 0.5 * facing, 0.35);
      rgb = rgb * (light.x * open + light.y * reached * (0.35 + 0.65 * open)) + light.z * shine * open;
    }
    addBehind(sum, rgb, alpha);
    t += pace;
  }
  colour = sum;
}`

/** From the picture that gathers to the one that is shown, which may be larger. */
export const SHOW = `#version 300 es
precision highp float;
in vec2 place;
out vec4 colour;
uniform sampler2D gathered;
uniform vec2 part;
void main() {
  colour = vec4(texture(gathered, (place * 0.5 + 0.5) * part).rgb, 1);
}`
