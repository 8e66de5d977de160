export const arrowSize = {
  aria: 'Ok boyutu',
  small: 'Küçük ok',
  medium: 'Orta ok',
  large: 'Büyük ok',
} as const
