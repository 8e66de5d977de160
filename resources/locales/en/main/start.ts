/** Why the program cannot start. */
export const start = {
  noDataFolder: 'Orvelle has no place for its data: {{reason}}. Set ORVELLE_USER_DATA to a folder that you may write to.',
  notAnswering: 'Orvelle is already running but does not answer. End it, then start it again.',
  noLoopback: 'Orvelle reaches its own windows at the address 127.0.0.1, which does not work on this computer. Its loopback network may be off ("ip link set lo up" turns it on in Linux), or a firewall may block it.',
  noBrowser: 'Orvelle needs an installed Chrome, Edge or Chromium.',
  browserNotStarted: 'The browser "{{program}}" cannot be started. Set ORVELLE_BROWSER to the program file of another Chrome, Edge or Chromium.',
  browserEnded: 'The browser ended at once. Set ORVELLE_BROWSER to the program file of another Chrome, Edge or Chromium, or ORVELLE_BROWSER_LOG=1 to see what it says.',
  browserRefused: 'The browser does not show the pages of Orvelle; a policy of this computer may forbid it. Set ORVELLE_BROWSER to the program file of another Chrome, Edge or Chromium.',
} as const
