/** Why the program cannot start. */
export const start = {
  noDataFolder: 'Orvelle has no place for its data: {{reason}}. Set ORVELLE_USER_DATA to a folder of this computer that you may write to.',
  notAnswering: 'Orvelle is already running but does not answer. End it, then start it again.',
  noLoopback: 'Orvelle reaches its own windows at the address 127.0.0.1, which does not work on this computer. Its loopback network may be off ("ip link set lo up" turns it on in Linux), or a firewall may block it.',
  noBrowser: 'Orvelle needs an installed Chrome, Edge or Chromium (not as a Flatpak).',
  /** The reasons are texts from below, one for each browser. */
  noBrowserWorks: 'Orvelle shows its windows with an installed browser, but no browser of this computer can do that now.\n\n{{reasons}}\n\nWhat helps: install another browser (Chrome, Edge or Chromium), or show this message to whoever looks after this computer.',
  browserNotStarted: 'The browser "{{program}}" cannot be started.',
  browserEnded: '{{browser}} ended at once. With the setting ORVELLE_BROWSER_LOG=1 you see what it says.',
  browserEndedSaying: '{{browser}} ended at once. It says: {{words}}',
  browserSilent: '{{browser}} does not answer. It may be busy or damaged: restart the computer, or install the browser again.',
  browserTooOld: '{{browser}} is too old. Update it: Orvelle needs version {{oldest}} or newer.',
  browserRefused: '{{browser}} does not show the pages of Orvelle. A policy of this computer may forbid it.',
  addressForbidden: '{{browser}}: the policy "URLBlocklist" blocks the pages of Orvelle, which come from this computer itself. An administrator can allow them with "orvelle.localhost" in the policy "URLAllowlist".',
  controlForbidden: '{{browser}}: the policy "RemoteDebuggingAllowed" forbids other programs to use this browser. Orvelle needs an administrator to allow it.',
  cookiesForbidden: '{{browser}}: the policy "DefaultCookiesSetting" lets pages store nothing on this computer, not even your settings. An administrator can allow it for Orvelle alone, with "http://orvelle.localhost" in the policy "CookiesAllowedForUrls".',
  folderPrescribed: '{{browser}}: the policy "UserDataDir" prescribes one folder for everything that this browser stores. Orvelle needs a folder of its own, or its settings would mix with yours.',
  signInForced: '{{browser}}: the policy "BrowserSignin" lets nobody use this browser who has not signed in. Orvelle works without an account, and never signs in.',
  toolsForbidden: '{{browser}}: the policy "DeveloperToolsAvailability" forbids what Orvelle needs to open its windows. An administrator can allow it for Orvelle alone, with "orvelle.localhost" and "about:*" in the policy "DeveloperToolsAvailabilityAllowlist".',
  late: 'The window of Orvelle is not there yet. On a slow or busy computer it may still come.\n\nWhat helps otherwise: end Orvelle and start it again. If the window stays away, a policy of this computer may forbid it. Install another browser (Chrome, Edge or Chromium), or show this message to whoever looks after this computer: the browser must be allowed to run scripts at the address http://orvelle.localhost.',
  end: 'End Orvelle',
  wait: 'Keep waiting',
} as const
