/**
 * Registers the small program through which a Chrome extension reaches the desktop. Chrome starts it by its
 * manifest, which lies in a folder of the user's, and on Windows is named in the registry.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'

import type { ChromeNativeStatus, RequestAnswer } from '../bridge'
import type { Host } from '../host'
import { runProcess } from '../run-process'
import type { ApplicationFacts } from '../runtime/runtime'
import {
  isValidExtensionId,
  nativeHostExtensionIds,
  readStoredExtensionId,
  writeStoredExtensionId,
} from './extension-ids'
import { writeDesktopChromePresence } from './presence'

/**
 * Used for the manifest's file name, for its `name` field and in the registry key. Chrome looks a
 * host up by this name, so the three have to agree.
 */
const CHROME_NATIVE_HOST_NAME = 'com.orvel.chrome'
const REGISTRY_KEY = `HKCU\\Software\\Google\\Chrome\\NativeMessagingHosts\\${CHROME_NATIVE_HOST_NAME}`

type ChromeNativeInstallResult = RequestAnswer<'chromeNative.install'>
type Launch = Pick<Host, 'runtime' | 'env'>

/**
 * Stores a given id, registers the host with either the bundled program or the development script,
 * and then tells the running extension through the presence file. Expected failures come back as
 * `success: false`; an error from writing a file rejects the promise.
 */
export async function installChromeNativeHost(
  host: Launch,
  extensionId?: string,
): Promise<ChromeNativeInstallResult> {
  const { facts } = host.runtime
  // An empty string counts as no id. A valid one is stored before the registration, so it stays
  // paired even if that fails.
  if (extensionId) {
    if (!isValidExtensionId(extensionId))
      return { success: false, error: `Invalid Chrome extension id: ${extensionId}` }
    writeStoredExtensionId(facts, extensionId)
  }
  // When an id was given, the stored one is now the same and the list drops the duplicate. Without
  // one, the stored id comes first. For a paired id P and workspace ids A and B the result is P,
  // A, B; if P is B, it is B, A.
  const ids = nativeHostExtensionIds([extensionId, readStoredExtensionId(facts)])
  const hostPath = bundledNativeHostPath(facts)
  // Both ways answer null for success and a message otherwise. The bundled program wins whenever
  // it exists, whether or not the run is packaged.
  const error = hostPath ? await installBundledHost(host, hostPath, ids) : await installViaScript(host, ids)
  if (error) return { success: false, error }
  writeDesktopChromePresence(host, { extensionIds: ids })
  return { success: true, extensionId: ids[0]!, extensionIds: ids, statusPath: chromeNativeStatusPath(facts) }
}

const chromeNativeStatusPath = ({ homePath }: Pick<ApplicationFacts, 'homePath'>): string =>
  join(homePath, '.orvel', 'chrome-native.json')

/**
 * Null also for a record that is not valid JSON. The content is otherwise taken as it is, without
 * a check of its fields.
 */
export function readChromeNativeStatus(facts: Pick<ApplicationFacts, 'homePath'>): ChromeNativeStatus | null {
  try {
    return JSON.parse(readFileSync(chromeNativeStatusPath(facts), 'utf8'))
  } catch {
    return null // Nothing was registered yet.
  }
}

function bundledNativeHostPath({ platform, resourcesPath }: ApplicationFacts): string | null {
  const name = platform === 'win32' ? 'orvel-chrome-host.exe' : 'orvel-chrome-host'
  const path = join(resourcesPath, 'chrome-native', name)
  return existsSync(path) ? path : null
}

/**
 * On macOS and Linux Chrome searches a fixed folder of the user's. On Windows it follows the
 * registry, so the folder can be one of the application's own.
 */
function chromeNativeHostsDir({ platform, homePath }: ApplicationFacts): string {
  if (platform === 'win32') return join(homePath, '.orvel', 'chrome-native', 'windows-manifests')
  const chrome =
    platform === 'darwin'
      ? ['Library', 'Application Support', 'Google', 'Chrome']
      : ['.config', 'google-chrome']
  return join(homePath, ...chrome, 'NativeMessagingHosts')
}

const nativeHostManifest = (path: string, ids: readonly string[]) => ({
  name: CHROME_NATIVE_HOST_NAME,
  description: 'Orvel Chrome native host — wake Chrome, verify files, desktop bridge',
  path,
  type: 'stdio',
  allowed_origins: ids.map((id) => `chrome-extension://${id}/`),
})

/** Answers what went wrong, if anything did. */
async function installBundledHost(
  { runtime: { facts }, env }: Launch,
  hostPath: string,
  extensionIds: string[],
): Promise<string | null> {
  const folder = chromeNativeHostsDir(facts)
  const manifestPath = join(folder, `${CHROME_NATIVE_HOST_NAME}.json`)
  mkdirSync(folder, { recursive: true })
  writeRecord(manifestPath, nativeHostManifest(hostPath, extensionIds))
  if (facts.platform === 'win32') {
    // `/ve` sets the key's default value, where Chrome expects the path, and `/f` overwrites an
    // earlier one without asking, as a prompt would have nobody to answer it.
    const value = ['/ve', '/t', 'REG_SZ', '/d', manifestPath, '/f']
    const { code, stdout, stderr } = await runProcess('reg', ['add', REGISTRY_KEY, ...value], { env })
    // Leaves before the status is written. The manifest remains, but the status keeps telling of
    // the last registration that succeeded, if there was one.
    if (code !== 0) return stderr.trim() || stdout.trim() || 'reg add failed'
  }
  const status: ChromeNativeStatus = {
    hostName: CHROME_NATIVE_HOST_NAME,
    installedAt: new Date().toISOString(),
    hostPath,
    manifestPath,
    extensionIds,
    chromeFlavor: 'chrome',
    platform: facts.platform,
  }
  // Written last, so that a record stands for a registration that went through. The folder
  // `.orvel` has to exist by now, which the presence file has seen to.
  writeRecord(chromeNativeStatusPath(facts), status)
  return null
}

const writeRecord = (path: string, record: object): void =>
  writeFileSync(path, `${JSON.stringify(record, null, 2)}\n`)

/** In a development run the extension's own project registers its host, if it lies beside this one. */
async function installViaScript(
  { runtime: { facts }, env }: Launch,
  ids: readonly string[],
): Promise<string | null> {
  // Two folders up is tried before one. For the root `/w/project/app` that is `/w/extension/…` and
  // then `/w/project/extension/…`.
  const scripts = ['../..', '..'].map((above) =>
    resolve(facts.appRoot, above, 'extension', 'native-host', 'install.mjs'),
  )
  const script = scripts.find((path) => existsSync(path))
  if (!script) return 'The native host executable is not packaged, and its install script was not found'
  const finder = facts.platform === 'win32' ? 'where' : 'which'
  const found = await runProcess(finder, ['node'], { env })
  // The finder may list several programs, one to a line. The first line that is not blank is
  // taken, and the later `trim` removes the carriage return that Windows leaves at its end.
  const node = found.code === 0 && found.stdout.split('\n').find((line) => line.trim())
  if (!node) return 'Node is required to install the native host in development'
  const install = [script, `--extension-id=${ids.join(',')}`]
  const { code, stdout, stderr } = await runProcess(node.trim(), install, { env })
  // Prefers the error output, then the normal output; a script that says nothing at least gives
  // its exit code, as in `install exited 4`.
  return code === 0 ? null : stderr.trim() || stdout.trim() || `install exited ${code}`
}
