/** A brush with a plus or a minus: it adds to the outline or takes from it. */
export function SelectionModeIcon({ mode }: { readonly mode: 'add' | 'take' }) {
  return (
    <svg viewBox="0 0 24 24" aria-hidden fill="none" stroke="currentColor" strokeWidth={1.75} strokeLinecap="round" strokeLinejoin="round">
      <path d="m10.5 11.5 8.6-8.1a1.5 1.5 0 0 1 2.1 2.1l-8.1 8.6" />
      <path d="M9 12.5a4 4 0 0 1 2.6 4.2C11 20 7 21 2.5 20c2-1 1.5-2.5 2-4.5A4 4 0 0 1 9 12.5Z" fill="currentColor" fillOpacity={0.25} />
      <circle cx="18" cy="18" r="5.5" fill="currentColor" stroke="none" />
      <path d={mode === 'add' ? 'M18 15.3v5.4M15.3 18h5.4' : 'M15.3 18h5.4'} stroke="var(--surface)" strokeWidth={2} />
    </svg>
  )
}
