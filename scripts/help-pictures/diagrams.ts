/** Drawings for the help, where a picture of the program would be less clear. */
import type { Locale } from '../../shared/windows/locale.ts'

const TEXTS: Readonly<Record<Locale, { readonly axial: string; readonly sagittal: string; readonly coronal: string; readonly onePoint: string }>> = {
  en: { axial: 'Axial', sagittal: 'Sagittal', coronal: 'Coronal', onePoint: 'One point of the patient, seen from three sides' },
  tr: { axial: 'Aksiyel', sagittal: 'Sagital', coronal: 'Koronal', onePoint: 'Hastanın aynı noktası, üç yönden' },
}

const frame = (width: number, height: number, content: string) => `
<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}"
  font-family="Liberation Sans, sans-serif" font-size="14" fill="#ced4da" text-anchor="middle">
  <rect width="100%" height="100%" fill="#14171a" />${content}
</svg>`

const pane = (x: number, y: number, width: number, height: number, name: string, colour: string) => `
  <rect x="${x}" y="${y}" width="${width}" height="${height}" rx="6" fill="#000" stroke="#59636d" />
  <rect x="${x + 10}" y="${y + 12}" width="3" height="14" fill="${colour}" />
  <text x="${x + 20}" y="${y + 24}" text-anchor="start">${name}</text>`

/** The colours of the planes in the program. */
const [AXIAL, SAGITTAL, CORONAL] = ['#e07a72', '#e0bd5a', '#6fbf8b']

/** A plane through a head. The two other planes cross it as lines, which meet in the point that all three share. */
const view = (x: number, name: string, colour: string, across: string, down: string) => `
  ${pane(x, 20, 190, 190, name, colour)}
  <ellipse cx="${x + 95}" cy="122" rx="52" ry="62" fill="#3a4148" />
  <path d="M${x + 12} 105H${x + 178}" stroke="${across}" stroke-width="2" />
  <path d="M${x + 115} 42V200" stroke="${down}" stroke-width="2" />
  <circle cx="${x + 115}" cy="105" r="6" fill="#fff" />`

export const DIAGRAMS: Readonly<Record<string, (language: Locale) => string>> = {
  'mpr/mpr-crosshair-sync-diagram.png': (language) => frame(650, 262, `
    ${view(20, TEXTS[language].axial, AXIAL, CORONAL, SAGITTAL)}
    ${view(230, TEXTS[language].sagittal, SAGITTAL, AXIAL, CORONAL)}
    ${view(440, TEXTS[language].coronal, CORONAL, AXIAL, SAGITTAL)}
    <path d="M135 228H535M135 228v-8M345 228v-8M535 228v-8" stroke="#6cb0cf" stroke-width="2" fill="none" />
    <text x="325" y="250">${TEXTS[language].onePoint}</text>`),
  'mpr/mpr-layout-2x1-diagram.png': (language) => frame(420, 260, `
    ${pane(20, 20, 185, 105, TEXTS[language].axial, AXIAL)}
    ${pane(20, 135, 185, 105, TEXTS[language].coronal, CORONAL)}
    ${pane(215, 20, 185, 220, TEXTS[language].sagittal, SAGITTAL)}`),
}
