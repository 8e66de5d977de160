/** Things that move in a drawing. When they do is data, in parts of the drawing's cycle from 0 to 1. */
import { useEffectEvent, useLayoutEffect, useRef, type CSSProperties, type ReactNode } from 'react'

type Track<Value> = readonly (readonly [time: number, value: Value])[]
export type Place = readonly [x: number, y: number]

export type Moves = {
  readonly opacity?: Track<number>
  readonly at?: Track<Place>
  readonly size?: Track<number | Place>
  /** How much of each line inside is there, for lines with `pathLength={1}`. */
  readonly drawn?: Track<number>
  /** How far it has come along `path`. */
  readonly along?: Track<number>
}

/** Until then the picture that the last cycle ended with fades away, and nobody sees all return to its beginning. */
export const BEGIN = 0.08

const WRITTEN: { readonly [Name in keyof Moves]-?: (value: never) => Keyframe } = {
  opacity: (opacity: number) => ({ opacity }),
  at: ([x, y]: Place) => ({ translate: `${x}px ${y}px` }),
  size: (size: number | Place) => ({ scale: [size].flat().join(' ') }),
  drawn: (part: number) => ({ strokeDashoffset: 1 - part }),
  along: (part: number) => ({ offsetDistance: `${part * 100}%` }),
}

/** The end of a cycle is also its beginning: what holds at 1 holds until all begins anew. */
function keyframesOf<Value>(track: Track<Value>, write: (value: Value) => Keyframe, easing: string): Keyframe[] {
  const [first, last] = [track[0]![1], track.at(-1)![1]]
  const points: Track<Value> = [[0, last], [BEGIN, last], [BEGIN, first], ...track, [1, last]]
  return points.map(([offset, value]) => ({ ...write(value), offset, easing }))
}

/** The drawing around it says how long that takes, and when it runs. */
export const CYCLE: KeyframeAnimationOptions = { duration: 1000, iterations: Infinity }

/** What a cycle has made fades before the next one. */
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
