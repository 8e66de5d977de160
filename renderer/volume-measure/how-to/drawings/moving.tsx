/** Moves parts of a drawing. All times are shares of the drawing's cycle, from 0 to 1. */
import { useEffectEvent, useLayoutEffect, useRef, type CSSProperties, type ReactNode } from 'react'

type Track<Value> = readonly (readonly [time: number, value: Value])[]
export type Place = readonly [x: number, y: number]

export type Moves = {
  readonly opacity?: Track<number>
  readonly at?: Track<Place>
  readonly size?: Track<number | Place>
  /** How much of each line inside is visible. The lines need `pathLength={1}`. */
  readonly drawn?: Track<number>
  /** How far the part has moved along `path`. */
  readonly along?: Track<number>
}

/**
 * During this first share of a cycle the last picture fades out. Meanwhile nobody sees everything jump back to its
 * start.
 */
export const BEGIN = 0.08

const WRITTEN: { readonly [Name in keyof Moves]-?: (value: never) => Keyframe } = {
  opacity: (opacity: number) => ({ opacity }),
  at: ([x, y]: Place) => ({ translate: `${x}px ${y}px` }),
  size: (size: number | Place) => ({ scale: [size].flat().join(' ') }),
  drawn: (part: number) => ({ strokeDashoffset: 1 - part }),
  along: (part: number) => ({ offsetDistance: `${part * 100}%` }),
}

/** A cycle begins with the values of the end of the last one. They stay until the last picture has faded out. */
function keyframesOf<Value>(track: Track<Value>, write: (value: Value) => Keyframe, easing: string): Keyframe[] {
  const [first, last] = [track[0]![1], track.at(-1)![1]]
  const points: Track<Value> = [[0, last], [BEGIN, last], [BEGIN, first], ...track, [1, last]]
  return points.map(([offset, value]) => ({ ...write(value), offset, easing }))
}

/** All animations last one second here. The drawing around them sets their real speed and starts them. */
export const CYCLE: KeyframeAnimationOptions = { duration: 1000, iterations: Infinity }

/** The result of a cycle fades out before the next one starts. */
export const FADING: Keyframe[] = [
  { opacity: 1, offset: 0 }, { opacity: 0, offset: BEGIN - 0.005 }, { opacity: 0, offset: BEGIN }, { opacity: 1, offset: BEGIN }, { opacity: 1, offset: 1 },
]

type MovingProps = { readonly moves: Moves; readonly path?: string; readonly children: ReactNode }

export function Moving({ moves, path, children }: MovingProps) {
  const group = useRef<SVGGElement>(null)
  const style: CSSProperties | undefined = path ? { offsetPath: `path("${path}")`, offsetRotate: '0deg' } : undefined

  const start = useEffectEvent(() =>
    (Object.keys(moves) as (keyof Moves)[]).map((name) =>
      group.current!.animate(keyframesOf(moves[name] as Track<never>, WRITTEN[name], name === 'opacity' ? 'linear' : 'ease-in-out'), CYCLE),
    ),
  )
  useLayoutEffect(() => {
    const animations = start()
    return () => animations.forEach((animation) => animation.cancel())
  }, [])

  return <g ref={group} style={style}>{children}</g>
}

export const appears = (time: number): Track<number> => [[time, 0], [time + 0.03, 1]]
export const passes = (from: number, to: number): Track<number> => [[from, 0], [from + 0.03, 1], [to, 1], [to + 0.04, 0]]
