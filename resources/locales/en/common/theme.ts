export const theme = {
  darkMode: 'Switch to dark theme',
  lightMode: 'Switch to light theme',
} as const
