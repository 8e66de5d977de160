export const language = {
  en: 'English',
  tr: 'Türkçe',
  switchTo: 'Dili değiştir: {{locale}}',
} as const
