/**
 * Computers on which the window once stayed away or empty: what is special about each, and what its user sees. `browser-start.test.ts`
 * starts the program on them. With ORVELLE_TEST=window it does so in real windows, where one also sees boxes of the browser itself, and
 * on the computers that have to be prepared by hand.
 */
import { mkdir, symlink, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { hasSamples, sampleFolder } from './dicom/sample-files.ts'

export type OtherComputer = {
  readonly name: string
  /** How to prepare such a computer, where a test may not do that. */
  readonly byHand?: string
  /** What an administrator has prescribed for the browser. */
  readonly policies?: Readonly<Record<string, unknown>>
  readonly env?: Readonly<Record<string, string>>
  /** What the data folder is called; any name will do if there is none. */
  readonly dataFolder?: string
  /** What an earlier run has left in the browser's folder. */
  damage?(profileFolder: string): Promise<unknown>
  /** Lines of a script that runs in place of the browser, whose program is in $BROWSER. */
  readonly browser?: string
  /** The file or folder that the program opens. */
  readonly opens?: string
  /** A text in the window. */
  readonly shows?: string
  /** A text in the message that comes instead of a window. */
  readonly says?: string
}

const WELCOME = 'I understand, continue'
const COMPRESSED = path.join(sampleFolder, 'transfer-syntaxes/CTImage.dcm_JPEG2000TransferSyntax_1.2.840.10008.1.2.4.91.dcm')

/** Answers as a browser of this version does, and then waits for the host to end it. */
const browserOfVersion = (version: number) => `head -c 1 <&3 >&2; printf '{"id":1,"result":{"product":"Chrome/${version}.0"}}\\0' >&4; exec sleep 60`

export const OTHER_COMPUTERS: readonly OtherComputer[] = [
  { name: 'private windows prescribed', policies: { IncognitoModeAvailability: 2 }, shows: WELCOME },
  { name: 'guest mode prescribed', policies: { BrowserGuestModeEnforced: true }, shows: WELCOME },
  { name: 'nothing stored beyond the session', policies: { ForceEphemeralProfiles: true, DefaultCookiesSetting: 4 }, shows: WELCOME },
  { name: 'cookies forbidden', policies: { DefaultCookiesSetting: 2 }, says: 'DefaultCookiesSetting' },
  { name: 'debugging forbidden', policies: { RemoteDebuggingAllowed: false }, says: 'RemoteDebuggingAllowed' },
  { name: 'developer tools forbidden', policies: { DeveloperToolsAvailability: 2 }, says: 'DeveloperToolsAvailability' },
  { name: 'signing in prescribed', policies: { BrowserSignin: 2 }, says: 'BrowserSignin' },
  { name: 'all addresses blocked', policies: { URLBlocklist: ['*'] }, says: 'URLBlocklist' },
  { name: 'scripts forbidden', policies: { DefaultJavaScriptSetting: 2 }, says: 'is not there yet' },
  ...(hasSamples ? [{ name: 'compiling forbidden', policies: { DefaultJavaScriptJitSetting: 2 }, opens: COMPRESSED, shows: 'DefaultJavaScriptJitSetting' }] : []),
  ...(hasSamples ? [{ name: '3-D graphics forbidden', policies: { Disable3DAPIs: true }, opens: COMPRESSED, shows: 'Disable3DAPIs' }] : []),
  {
    name: 'all of it forbidden, but Orvelle allowed',
    policies: {
      CookiesAllowedForUrls: ['http://orvelle.localhost'], DefaultCookiesSetting: 2,
      DeveloperToolsAvailability: 2, DeveloperToolsAvailabilityAllowlist: ['orvelle.localhost', 'about:*'],
      DefaultJavaScriptSetting: 2, JavaScriptAllowedForUrls: ['http://orvelle.localhost'],
      URLAllowlist: ['orvelle.localhost'], URLBlocklist: ['*'],
    },
    shows: WELCOME,
  },
  { name: 'a folder for the browser prescribed', browser: 'exec "$BROWSER" "$@" --user-data-dir="$TMPDIR/prescribed"', says: 'UserDataDir' },
  { name: 'an old browser', browser: browserOfVersion(99), says: 'too old' },
  { name: 'a browser that ends at once', browser: `echo '[9:9:1228/182509.0:ERROR:zygote.cc(1)] No usable sandbox!' >&2; exit 1`, says: 'ended at once. It says: No usable sandbox!' },
  { name: 'a language without letters beyond ASCII', env: { LANG: 'C', LC_ALL: 'C' }, dataFolder: 'Röntgen', shows: WELCOME },
  { name: 'another name since the last run was killed', damage: (folder) => symlink('earlier-name-12345', path.join(folder, 'SingletonLock')), shows: WELCOME },
  {
    name: 'a newer browser before',
    async damage(folder) {
      await mkdir(path.join(folder, 'Default'))
      await writeFile(path.join(folder, 'Last Version'), '999.0.0.0')
      await writeFile(path.join(folder, 'Default/Web Data'), 'of a later kind')
    },
    shows: WELCOME,
  },
  { name: 'a locked keyring', byHand: 'Run the test in a GNOME session whose keyring is locked, as after an automatic login.', shows: WELCOME },
  { name: 'an extension for all users', byHand: 'Put an unpacked extension that writes into every page into /usr/share/chromium/extensions.', shows: WELCOME },
  { name: 'a full disk', byHand: 'Let TMPDIR name a folder on a disk with less than a megabyte left.', shows: WELCOME },
]
