/** Registers the application with the system as the one that opens links of a scheme. */
import { spawn } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

export function registerDeepLinkClient(
  scheme: string,
  command: string[],
  home: string,
  env: NodeJS.ProcessEnv,
): void {
  const folder = join(env.XDG_DATA_HOME || join(home, '.local', 'share'), 'applications')
  const file = `${scheme}-links.desktop`
  try {
    mkdirSync(folder, { recursive: true })
    writeFileSync(join(folder, file), desktopEntry(scheme, command))
  } catch (error) {
    console.warn(`[chromium] ${scheme} links could not be registered: ${(error as Error).message}`)
    return
  }
  spawn('xdg-mime', ['default', file, `x-scheme-handler/${scheme}`], { stdio: 'ignore', env })
    .on('error', () => {}) // a system without desktop tools: its links are registered by hand
    .unref()
}

export const desktopEntry = (scheme: string, command: string[]): string => `[Desktop Entry]
Type=Application
Name=Orvel
Exec=${command.map(quoted).join(' ')} %u
NoDisplay=true
MimeType=x-scheme-handler/${scheme};
`

/**
 * In double quotes, escaped once for them and once more as every text of the file. A plain path stays plain: without a
 * desktop around it, the system's opener takes the quotes for a part of the path.
 */
const quoted = (part: string) =>
  /^[\w./+-]+$/.test(part)
    ? part
    : `"${part
        .replace(/["`$\\]/g, '\\$&')
        .replaceAll('\\', '\\\\')
        .replaceAll('%', '%%')}"`
