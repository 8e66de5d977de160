/**
 * What Windows reads in a program's file to tell the user about it. The file is a copy of Node's, which would call the program a
 * JavaScript runtime, and whose signature the copy breaks: virus scanners take that for a forgery.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { root } from './prepare.mjs'

const ENGLISH = 1033
const UNICODE = 1200
const WINDOWED = 2

/** Call before a script is put into the file. */
export async function introduceToWindows(executable) {
  const { Data, NtExecutable, NtExecutableResource, Resource } = await import('resedit')
  const { version, description } = JSON.parse(readFileSync(path.join(root, 'package.json'), 'utf8'))
  const file = NtExecutable.from(readFileSync(executable), { ignoreCert: true })
  const resources = NtExecutableResource.from(file)

  const { icons } = Data.IconFile.from(readFileSync(path.join(root, 'resources/icon.ico')))
  for (const { id, lang } of Resource.IconGroupEntry.fromEntries(resources.entries)) {
    Resource.IconGroupEntry.replaceIconsForResource(resources.entries, id, lang, icons.map(({ data }) => data))
  }

  const [about] = Resource.VersionInfo.fromEntries(resources.entries)
  about.setFileVersion(version)
  about.setProductVersion(version)
  for (const language of about.getAllLanguagesForStringValues()) about.removeAllStringValues(language)
  const texts = { ProductName: 'Orvelle', FileDescription: 'Orvelle', Comments: description, FileVersion: version, ProductVersion: version, OriginalFilename: 'orvelle.exe', InternalName: 'orvelle' }
  about.setStringValues({ lang: ENGLISH, codepage: UNICODE }, texts)
  about.outputToResourceEntries(resources.entries)
  resources.outputResource(file)

  // Node is a program for the console, and Windows would open a black window for it, which ends the program when it is closed.
  file.newHeader.optionalHeader.subsystem = WINDOWED
  writeFileSync(executable, Buffer.from(file.generate()))
}
