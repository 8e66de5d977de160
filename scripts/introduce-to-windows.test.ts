import { execFileSync } from 'node:child_process'
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { NtExecutable, NtExecutableResource, Resource } from 'resedit'
import { expect, test } from 'vitest'

const SIGNATURE = 4
const CONSOLE = 3
const WINDOWED = 2

test('a program made from another one bears its own name, opens no console, and has no signature that is not its own', async () => {
  const folder = await mkdtemp(path.join(tmpdir(), 'orvelle-windows-'))
  const program = path.join(folder, 'program.exe')
  try {
    const runtime = NtExecutable.createEmpty(false, false)
    runtime.newHeader.optionalHeader.subsystem = CONSOLE
    const resources = NtExecutableResource.from(runtime, true)
    const about = Resource.VersionInfo.createEmpty()
    about.setStringValues({ lang: 1033, codepage: 1200 }, { ProductName: 'Runtime', CompanyName: 'Others' })
    about.outputToResourceEntries(resources.entries)
    resources.outputResource(runtime)
    const bytes = Buffer.from(runtime.generate())
    runtime.newHeader.optionalHeaderDataDirectory.set(SIGNATURE, { virtualAddress: bytes.length, size: 16 })
    await writeFile(program, Buffer.concat([Buffer.from(runtime.generate()).subarray(0, bytes.length), Buffer.alloc(16, 'signed')]))

    const script = `import('./introduce-to-windows.mjs').then((module) => module.introduceToWindows(process.argv[1]))`
    execFileSync(process.execPath, ['-e', script, program], { cwd: import.meta.dirname })
    const made = NtExecutable.from(await readFile(program))
    expect(made.newHeader.optionalHeader.subsystem).toBe(WINDOWED)
    expect(made.newHeader.optionalHeaderDataDirectory.get(SIGNATURE)).toEqual({ virtualAddress: 0, size: 0 })
    const [told] = Resource.VersionInfo.fromEntries(NtExecutableResource.from(made).entries)
    const texts = told!.getStringValues({ lang: 1033, codepage: 1200 })
    expect([texts.ProductName, texts.CompanyName]).toEqual(['Orvelle', undefined])
  } finally {
    await rm(folder, { recursive: true })
  }
})
