export const theme = {
  darkMode: 'Koyu temaya geç',
  lightMode: 'Açık temaya geç',
} as const
