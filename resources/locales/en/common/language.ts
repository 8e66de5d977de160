export const language = {
  en: 'English',
  tr: 'Türkçe',
  switchTo: 'Switch language: {{locale}}',
} as const
