/** Makes a DICOM name readable: DOE^JOHN^^, which may be followed by the same name in other scripts behind equals signs. */
export function formatPersonName(text: string | undefined): string | undefined {
  const scripts = text?.split('=').map((name) => name.replace(/[\^\s]+/g, ' ').trim())
  return scripts?.filter(Boolean).join(' · ') || undefined
}
