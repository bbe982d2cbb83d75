/*
 * Checks which installer a machine is offered, one table row for each combination of platform,
 * architecture and downloads.
 */
import { expect, test } from 'vitest'

import { pickManifestAsset, type ReleaseAsset } from './release-manifest'
import type { Platform } from '../runtime/runtime'

const asset = (arch: string, ext: string): ReleaseAsset => ({
  arch,
  ext,
  url: `https://x.example/${arch}.${ext}`,
})
const downloads = {
  mac: [asset('x64', 'dmg'), asset('arm64', 'dmg')],
  windows: [asset('x64', 'exe')],
  linux: [asset('x86_64', 'AppImage'), asset('amd64', 'deb')],
}

// On Linux the kind decides and the architecture isn't compared: "deb" wins over an AppImage
// listed before it, and "rpm" is passed over. Elsewhere a matching architecture wins, or else the
// first entry, so win32 on arm64 gets the x64 "exe". A platform without a list gets nothing.
test.each<[Platform, string, typeof downloads | object | undefined, ReleaseAsset | undefined]>([
  ['darwin', 'arm64', downloads, downloads.mac[1]],
  ['win32', 'arm64', downloads, downloads.windows[0]],
  ['linux', 'x64', downloads, downloads.linux[1]],
  ['linux', 'x64', { linux: [asset('x64', 'rpm'), asset('x64', 'AppImage')] }, asset('x64', 'AppImage')],
  ['linux', 'x64', { mac: downloads.mac }, undefined],
  ['darwin', 'x64', undefined, undefined],
  ['freebsd' as Platform, 'x64', downloads, undefined],
])('the installer for %s on %s', (platform, arch, offered, expected) => {
  expect(pickManifestAsset({ version: '0.3.0', downloads: offered }, platform, arch)).toEqual(expected)
})
