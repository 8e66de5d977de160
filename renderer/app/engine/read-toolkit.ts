/** Runs the imaging toolkit in parts: all at once it would hold the page up for as long as it takes. */
export async function readToolkit(): Promise<void> {
  await import('@cornerstonejs/metadata')
  await import('@cornerstonejs/core')
}
