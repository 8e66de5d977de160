export const arrowSize = {
  aria: 'Arrow size',
  small: 'Small arrow',
  medium: 'Medium arrow',
  large: 'Large arrow',
} as const
