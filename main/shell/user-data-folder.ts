/** The folder for everything that outlives a run. Start-up names it before any store is used. */
let folder: string | undefined

export function setUserDataFolder(path: string): void {
  folder = path
}

export function userDataFolder(): string {
  if (!folder) throw new Error('The user-data folder is not set')
  return folder
}
