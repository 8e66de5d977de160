export type UltrasoundDisplaySpacing =
  | { readonly kind: 'not-us' }
  | { readonly kind: 'calibrated'; readonly rowMm: number; readonly columnMm: number }
  | { readonly kind: 'uncalibrated' }

export function ultrasoundDisplaySpacing(_imageId: string): UltrasoundDisplaySpacing {
  return { kind: 'not-us' }
}
