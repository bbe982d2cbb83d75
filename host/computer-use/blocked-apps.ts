/** The apps that agents can neither drive nor look at, with the reason that they are told. */
export const BLOCKED_APPS: readonly {
  /**
   * Worded to fit into a message to the agent, without a capital or a full stop. Apps that share a
   * reason share an entry.
   */
  reason: string
  /**
   * In the spelling that macOS uses, capitals included, unlike the names. An app can have several,
   * as Warp and Alacritty do, so the two lists do not match by position: the terminals have ten
   * identifiers and nine names. A new app needs its entry in both, or it is known by one of them
   * alone.
   */
  bundleIds: readonly string[]
  /** In lower case. */
  names: readonly string[]
}[] = [
  {
    reason: "terminal apps would bypass the agent's command sandbox",
    bundleIds: [
      'com.apple.Terminal',
      'com.googlecode.iterm2',
      'dev.warp.Warp-Stable',
      'dev.warp.Warp',
      'com.mitchellh.ghostty',
      'net.kovidgoyal.kitty',
      'org.alacritty',
      'io.alacritty',
      'com.github.wez.wezterm',
      'co.zeit.hyper',
    ],
    names: ['terminal', 'iterm2', 'iterm', 'warp', 'ghostty', 'kitty', 'alacritty', 'wezterm', 'hyper'],
  },
  {
    reason: 'password and credential stores are off limits',
    bundleIds: [
      'com.apple.keychainaccess',
      'com.apple.Passwords',
      'com.1password.1password',
      'com.agilebits.onepassword7',
      'com.bitwarden.desktop',
      'com.lastpass.LastPass',
      'com.apple.SecurityAgent',
    ],
    names: [
      'keychain access',
      'passwords',
      '1password',
      '1password 7',
      'bitwarden',
      'lastpass',
      'securityagent',
    ],
  },
  {
    reason: 'system settings and security prompts must stay human-controlled',
    bundleIds: ['com.apple.systempreferences', 'com.apple.settings.PrivacySecurity.extension'],
    names: ['system settings', 'system preferences'],
  },
  {
    reason: "script runners would bypass the agent's command sandbox",
    bundleIds: ['com.apple.ScriptEditor2', 'com.apple.Automator'],
    names: ['script editor', 'automator'],
  },
]
