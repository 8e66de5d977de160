/**
 * A compressed frame may be cut into fragments, and the table that tells where each frame begins may be missing. The
 * toolkit then takes each fragment for a frame. Frames are found again by the marker that every codestream opens with.
 */
type Frame = readonly ArrayBuffer[]

/** JPEG and JPEG-LS; JPEG 2000. */
const OPENINGS = [[0xff, 0xd8, 0xff], [0xff, 0x4f, 0xff]]

function opensFrame(fragment: ArrayBuffer): boolean {
  const start = new Uint8Array(fragment)
  return OPENINGS.some((opening) => opening.every((byte, index) => start[index] === byte))
}

/** The frames as they are meant; the given ones where their number fits already or the markers do not tell. */
export function joinFragments(frames: readonly Frame[], frameCount: number): readonly Frame[] {
  if (frames.length <= frameCount) return frames
  const joined: ArrayBuffer[][] = []
  for (const fragment of frames.flat()) {
    if (joined.length === 0 || opensFrame(fragment)) joined.push([])
    joined.at(-1)!.push(fragment)
  }
  return joined.length === frameCount ? joined : frames
}
