/** The folder that macOS shows as one program with a name and an icon, and that Finder can start. */
import { copyFileSync, mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { root } from './prepare.mjs'

const propertyList = (version) => `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
  <key>CFBundleName</key><string>Orvelle</string>
  <key>CFBundleIdentifier</key><string>localhost.orvelle</string>
  <key>CFBundleVersion</key><string>${version}</string>
  <key>CFBundleShortVersionString</key><string>${version}</string>
  <key>CFBundlePackageType</key><string>APPL</string>
  <key>CFBundleExecutable</key><string>orvelle</string>
  <key>CFBundleIconFile</key><string>icon</string>
  <!-- The browser, which shows the windows, has an icon in the Dock. This program has no window of its own. -->
  <key>LSUIElement</key><true/>
  <key>LSEnvironment</key><dict><key>ORVELLE_FROM_FINDER</key><string>1</string></dict>
</dict>
</plist>
`

/** Answers the folder in it where the program belongs. */
export function makeMacApp(folder, version) {
  const contents = path.join(folder, 'Orvelle.app/Contents')
  for (const name of ['MacOS', 'Resources']) mkdirSync(path.join(contents, name), { recursive: true })
  writeFileSync(path.join(contents, 'Info.plist'), propertyList(version))
  copyFileSync(path.join(root, 'resources/icon.icns'), path.join(contents, 'Resources/icon.icns'))
  return path.join(contents, 'MacOS')
}
