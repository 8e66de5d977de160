/** Loads the imaging toolkit in parts. In one piece it would block the page for as long as it takes. */
export async function readToolkit(): Promise<void> {
  await import('@cornerstonejs/metadata')
  await import('@cornerstonejs/core')
}
