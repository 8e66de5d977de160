import type { Size } from '#shared/geometry/view-place.ts'

export const sizeOf = ({ clientWidth: width, clientHeight: height }: Element): Size => ({ width, height })
